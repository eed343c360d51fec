/*
 * Times how long the library source takes to list a sample Voice Memos store. What it is held
 * against is the least such a listing needs: the rows in order and one look at each file. The
 * store is made once, and both read it in turns.
 */
import { statSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { makeSampleLibrary } from '../scripts/sample-library/sampleLibrary.ts'
import { withTempFolder } from '../src/filesystem/tempFolder.ts'
import { CompositeSource } from '../src/library/compositeSource.ts'
import { SyncedStoreSource, syncedStoreDbPath } from '../src/voice-memos/syncedStore.ts'
import { fastestInTurns } from './inTurns.ts'

const RECORDINGS = 5000
const ROUNDS = 15

export default [
  {
    name: `listing a Voice Memos library of ${RECORDINGS}`,
    limitName: 'one plain read of its rows, newest first, and a look at each file',
    aim: 2,
    run: () =>
      withTempFolder('bench-listing-', async (parent) => {
        const folder = join(parent, 'Recordings')
        await makeSampleLibrary({ folder, count: RECORDINGS })
        const library = new CompositeSource({ synced: new SyncedStoreSource(folder) })
        // Read-only, so that the plain read can't change what the other side lists.
        const store = new Database(syncedStoreDbPath(folder), { readonly: true })
        try {
          return await fastestInTurns(ROUNDS, {
            ours: () => library.listRecordings({ limit: RECORDINGS }),
            limit: () => {
              // Prepared anew in each round, so its preparation is part of the time.
              const rows = store.prepare<[], { ZPATH: string }>(
                'SELECT * FROM ZCLOUDRECORDING ORDER BY ZDATE DESC',
              )
              // A row whose file is missing gives undefined here instead of ending the round with
              // an error.
              for (const { ZPATH } of rows.all()) statSync(join(folder, ZPATH), { throwIfNoEntry: false })
            },
          })
        } finally {
          store.close()
        }
      }),
  },
]
