/*
 * Times the merging of a long list of random ops against a fixed 1000 milliseconds.
 */
import { seededRandom } from '../scripts/sample-library/random.ts'
import { merge } from '../src/container/merge.ts'
import { randomOps } from '../test/syncOps.ts'
import { timed } from './inTurns.ts'
import { RECORDINGS } from './largeLibrary.ts'

const OPS = 100_000

export default [
  {
    name: `merging ${OPS} ops of all devices`,
    limitName: 'a second',
    aim: 1,
    run: async () => {
      const ops = randomOps(seededRandom(1, 2), { ops: OPS, recordings: RECORDINGS })
      // The ops are made before the clock starts. The shorter time counts, so a slow first run
      // doesn't decide.
      const times = [await timed(() => merge(ops)), await timed(() => merge(ops))]
      return { ours: Math.min(...times), limit: 1000 }
    },
  },
]
