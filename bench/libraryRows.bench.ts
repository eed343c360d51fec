/*
 * Times the lookups by id in LIBRARY_ROWS against reading the same tables whole. Both work on one
 * connection to one index, which is filled once before the rounds begin.
 */
import { join } from 'node:path'
import { openWorkbenchIndex } from '../src/database/open.ts'
import { withTempFolder } from '../src/filesystem/tempFolder.ts'
import { fillIndex } from './filledIndex.ts'
import { fastestInTurns } from './inTurns.ts'
import { LIBRARY_ROWS } from './libraryRows.ts'

const RECORDINGS = 5000
const ROUNDS = 7

export default [
  {
    name: `everything the index knows of ${RECORDINGS} recordings, by their ids`,
    limitName: 'the same rows in plain SQL',
    aim: 2,
    run: () =>
      withTempFolder('bench-library-rows-', async (folder) => {
        const index = openWorkbenchIndex(join(folder, 'index.sqlite'))
        try {
          const ids = fillIndex(index, RECORDINGS)
          return await fastestInTurns(ROUNDS, {
            ours: () => {
              for (const read of Object.values(LIBRARY_ROWS)) read(index, ids)
            },
            limit: () => {
              // The keys go into the SQL as they are, so each has to be the exact name of a table.
              for (const table of Object.keys(LIBRARY_ROWS)) index.prepare(`SELECT * FROM ${table}`).all()
            },
          })
        } finally {
          // Runs after a failed round too, while the folder is still there.
          index.close()
        }
      }),
  },
]
