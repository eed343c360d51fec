import { join } from 'node:path'
import { openWorkbenchIndex } from '../src/database/open.ts'
import { withTempFolder } from '../src/filesystem/tempFolder.ts'
import { fillIndex } from './filledIndex.ts'
import { LIBRARY_ROWS } from './libraryRows.ts'

const RECORDINGS = 5000
const ROUNDS = 7

function timed(work: () => void) {
  const start = performance.now()
  work()
  return performance.now() - start
}

export default [
  {
    name: `everything the index knows of ${RECORDINGS} recordings, by their ids`,
    limitName: 'the same rows in plain SQL',
    aim: 2,
    run: () =>
      withTempFolder('bench-library-rows-', (folder) => {
        const index = openWorkbenchIndex(join(folder, 'index.sqlite'))
        try {
          const ids = fillIndex(index, RECORDINGS)
          const ours: number[] = []
          const limit: number[] = []
          // In turns, so that whatever else the machine does meets both.
          for (let round = 0; round < ROUNDS; round++) {
            limit.push(
              timed(() => {
                for (const table of Object.keys(LIBRARY_ROWS)) index.prepare(`SELECT * FROM ${table}`).all()
              }),
            )
            ours.push(
              timed(() => {
                for (const read of Object.values(LIBRARY_ROWS)) read(index, ids)
              }),
            )
          }
          return { ours: Math.min(...ours), limit: Math.min(...limit) }
        } finally {
          index.close()
        }
      }),
  },
]
