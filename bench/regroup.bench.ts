/*
 * Times the grouping of a whole library in a child process, and how long it blocks the event loop
 * at worst. Both are held against fixed limits in milliseconds. Each of the two runs its own
 * rounds in a home of its own, and picks its number out of the JSON that the child prints last.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { openWorkbenchIndex } from '../src/database/open.ts'
import { withTransaction } from '../src/database/transaction.ts'
import { withTempFolder } from '../src/filesystem/tempFolder.ts'
import { errorTail, runChild } from '../src/runtime/runChild.ts'
import { storeSungTake } from '../test/sungTake.ts'
import { makeStore, RECORDINGS } from './largeLibrary.ts'
import { makeSungTakes } from './sungTakes.ts'

const ROUNDS = 3

/**
 * Writes the same ids into the index and the store, so that the takes in one belong to the
 * recordings in the other. The index is closed before any child opens it. Answers the folder of
 * the store.
 */
function fillHome(home: string) {
  const takes = new Map(makeSungTakes(RECORDINGS).map((lines, at) => [`take-${at}`, lines]))
  mkdirSync(join(home, 'index'))
  const index = openWorkbenchIndex(join(home, 'index', 'index.sqlite'))
  withTransaction(index, () => {
    for (const [id, lines] of takes) storeSungTake(index, id, lines)
  })
  index.close()
  return makeStore(home, [...takes.keys()])
}

/** The best of some rounds: what else the machine does has no part in it. */
const regroup = (time: 'all' | 'stall') =>
  withTempFolder('bench-regroup-', async (home) => {
    // The home is filled while this object is built, so once and before the first child starts;
    // all rounds share it.
    const env = { ...process.env, PELLUCRANE_HOME: home, PELLUCRANE_SYNCED_STORE_DIR: fillHome(home) }
    const script = fileURLToPath(new URL('./regroup.js', import.meta.url))
    let best = Number.POSITIVE_INFINITY
    for (let round = 0; round < ROUNDS; round++) {
      const { code, stdout, stderr } = await runChild(process.execPath, [script], { env })
      // The child also fails when it has grouped nothing, so a run without work can't win as the
      // fastest.
      if (code !== 0) throw new Error(errorTail(stderr))
      best = Math.min(best, JSON.parse(stdout.toString('utf8').trim().split('\n').at(-1) ?? '')[time])
    }
    return best
  })

export default [
  {
    name: `grouping a library of ${RECORDINGS} takes`,
    limitName: 'as long as someone waits for it',
    aim: 1,
    run: async () => ({ ours: await regroup('all'), limit: 10_000 }),
  },
  {
    name: `the longest that the app stands still meanwhile`,
    limitName: 'what nobody notices',
    aim: 1,
    run: async () => ({ ours: await regroup('stall'), limit: 50 }),
  },
]
