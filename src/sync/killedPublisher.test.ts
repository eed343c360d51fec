/*
 * Runs publishers in rounds of three that write to one device's log, has them killed, and then
 * reads the log to see whether anything was lost, doubled or put out of order. What the processes
 * report on stderr before they die is the measure of what must be in the log. After the last round
 * this process publishes what is left from both home folders, and the checks follow on the
 * finished log.
 */
import { mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { seededRandom } from '../../scripts/sample-library/random.ts'
import { bundleScript } from '../../test/bundleScript.ts'
import { ICloudFolder } from '../../test/iCloudFolder.ts'
import { indexOf, publishNews, TAKES_PER_HOME, THIS_MAC, takesOf } from '../../test/publishUntilKilled.ts'
import { countOutboxOps } from '../database/outbox.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { parseChunk } from '../shared/syncChunk.ts'

/** More of them meet rarer moments. */
const KILLS = Number(process.env.PELLUCRANE_KILLS ?? 12)

// The time limit grows with the kills: the 12 by default get 144 seconds.
test(
  'whoever is killed while publishing, each change reaches the log once, in order and under a number of its own',
  () =>
    withTempFolder('pellucrane-killed-', async (folder) => {
      vi.stubEnv('XDG_CACHE_HOME', folder)
      vi.stubEnv('HOME', folder)
      const script = await bundleScript(new URL('../../test/publishUntilKilled.ts', import.meta.url), folder)
      const root = join(folder, 'shared')
      const ops = join(root, 'devices', THIS_MAC, 'ops')
      mkdirSync(ops, { recursive: true })
      const iCloud = new ICloudFolder(root, THIS_MAC, new Map(), seededRandom(1, 1))
      // The app and a second watcher share a home folder; a trial has one of its own.
      const [app = '', trial = ''] = ['a', 'b'].map((name) => join(folder, name))
      const queued: string[] = []

      // Twelve kills make four rounds, and `kill + at` gives their processes the numbers 0 to 11.
      // A count that three doesn't divide is rounded up: 10 runs 12 processes as well.
      for (let kill = 0; kill < KILLS; kill += 3) {
        const homes = [app, app, trial]
        const ended = await Promise.all(
          homes.map((home, at) => script('publishUntilKilled', home, root, kill + at)),
        )
        for (const { code, stderr } of ended) {
          // Null means a signal ended the process. A number would mean that it finished or failed
          // by itself, and then stderr is shown as the message.
          expect(code, stderr).toBeNull()
          queued.push(...Array.from(stderr.matchAll(/^queued (.+)$/gm), ([, note = '']) => note))
        }
        // It also sees to it that what was published once is never written over.
        iCloud.stir()
      }

      iCloud.settle()
      // The homes have an outbox each, so both must be emptied. Publishing comes before the count,
      // so a home with an empty outbox still gets one pass.
      for (const home of [app, trial]) {
        do await publishNews(home, root, takesOf(home))
        while (indexOf(home)(countOutboxOps) > 0)
      }
      iCloud.settle()

      const log = readdirSync(ops)
        .filter((name) => name.endsWith('.ndjson'))
        .map((name) => parseChunk(readFileSync(join(ops, name), 'utf8')).ops)
      for (const chunk of log) {
        const times = chunk.map(({ timestamp }) => timestamp)
        // Dropping repeats and sorting must change nothing, so the times within a chunk have to
        // rise strictly.
        expect(times).toEqual([...new Set(times)].sort())
      }
      const all = log.flat()
      expect(all.map(({ seq }) => seq)).toEqual(all.map((_, at) => at + 1))
      expect(JSON.parse(readFileSync(join(ops, '..', 'info.json'), 'utf8')).opsThroughSeq).toBe(all.length)

      const announced = all.filter(({ type }) => type === 'recording.created').map(({ sourceId }) => sourceId)
      expect(announced).toHaveLength(2 * TAKES_PER_HOME)
      expect(new Set(announced).size).toBe(announced.length)

      const notes = all.filter(({ type }) => type === 'note.set').map(({ payload }) => String(payload.note))
      expect(new Set(notes).size).toBe(notes.length)
      expect(queued.length).toBeGreaterThan(KILLS)
      // The reverse isn't asked: a process may die after queueing a note and before reporting it.
      expect(queued.filter((note) => !notes.includes(note))).toEqual([])
      for (const writer of new Set(notes.map((note) => note.split(' ')[0]))) {
        const own = notes
          .filter((note) => note.startsWith(`${writer} `))
          .map((note) => Number(note.split(' ')[1]))
        // Notes of one writer carry a count, compared as a number because as text 10 would come
        // before 9. Those of other writers may stand in between.
        expect(own).toEqual(own.toSorted((a, b) => a - b))
      }
    }),
  120_000 + KILLS * 2000,
)
