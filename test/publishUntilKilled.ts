import fs from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { between, pick, seededRandom } from '../scripts/sample-library/random.ts'
import { MonotonicClock } from '../src/container/clock.ts'
import { enqueueOutboxOps } from '../src/database/outbox.ts'
import { withIndexAt } from '../src/database/withIndex.ts'
import { noteSetOp } from '../src/shared/opBuilders.ts'
import { backfillOutbox, backfillTranscripts } from '../src/sync/backfillOutbox.ts'
import type { BackfillTake } from '../src/sync/backfillTake.ts'
import { holdPublisherLock } from '../src/sync/publisherLock.ts'
import { publishOutbox } from '../src/sync/publishOutbox.ts'
import { dieAtChange } from './dieAtChange.ts'

export const THIS_MAC = 'mac:1'
export const TAKES_PER_HOME = 30

export const indexOf = (home: string) => withIndexAt(join(home, 'index.sqlite'))

/** The recordings that only this home folder knows, the oldest first. */
export const takesOf = (home: string) =>
  Array.from(
    { length: TAKES_PER_HOME },
    (_, at): BackfillTake => ({
      sourceId: `take:${home.at(-1)}${at}`,
      recordedAt: new Date(Date.UTC(2026, 0, 1, at)).toISOString(),
      durationSeconds: 10,
      fileSizeBytes: 1000,
      audioPath: null,
      deviceId: 'takes',
      title: null,
      recorded: null,
    }),
  )

/** What a sync pass does to tell the phone of this Mac's news. */
export async function publishNews(
  home: string,
  root: string,
  takes: readonly BackfillTake[],
  limit?: number,
) {
  const release = await holdPublisherLock(THIS_MAC)
  if (!release) return null
  try {
    return indexOf(home)((index) => {
      backfillOutbox(index, takes, { deviceId: THIS_MAC, includeUnprocessed: true })
      backfillTranscripts(index)
      const clock = new MonotonicClock({ filePath: join(home, 'clock.json') })
      return publishOutbox({ root, deviceId: THIS_MAC, index, clock, ...(limit && { limit }) })
    })
  } finally {
    release()
  }
}

/**
 * Changes notes and publishes in turns, as the app, the sync process and the watcher do, until it's killed in the middle.
 * Each note is queued once, and then told on the error output.
 */
export async function publishUntilKilled(home: string, root: string, seed: number) {
  const random = seededRandom(seed, 0)
  const { writeSync } = fs
  const countChange = dieAtChange(Math.floor(between(random, 0, 400)))
  const { prepare } = Database.prototype
  Database.prototype.prepare = function (this: Database.Database, sql: string) {
    countChange()
    return Reflect.apply(prepare, this, [sql])
  } as typeof prepare

  const takes = takesOf(home)
  let count = 0
  for (;;) {
    indexOf(home)((index) => {
      for (let edits = between(random, 0, 8); edits > 0; edits--) {
        const note = `${seed} ${++count}`
        enqueueOutboxOps(index, [noteSetOp(pick(random, takes).sourceId, note)])
        writeSync(2, `queued ${note}\n`)
      }
    })
    try {
      const heard = takes.slice(0, between(random, 0, takes.length))
      await publishNews(home, root, heard, Math.ceil(between(random, 0, 20)))
    } catch (error) {
      if (!String(error).includes("isn't here")) throw error
    }
  }
}
