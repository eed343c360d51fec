import Database from 'better-sqlite3'
import { syncedStoreDbPath } from '../src/voice-memos/syncedStore.ts'
import { fastestInTurns } from './inTurns.ts'
import { RECORDINGS, withLargeLibrary } from './largeLibrary.ts'
import { LIBRARY_ROWS } from './libraryRows.ts'

const ROUNDS = 7

export default [
  {
    name: `the list of ${RECORDINGS} recordings, as the window asks for it`,
    limitName: 'the same rows in plain SQL, and the answer as JSON',
    aim: 2,
    run: () =>
      withLargeLibrary(async ({ index, store, origin }) => {
        const memos = new Database(syncedStoreDbPath(store), { readonly: true })
        try {
          const list = async () => (await fetch(`${origin}/api/recordings?limit=${RECORDINGS}`)).arrayBuffer()
          const answer = JSON.parse(Buffer.from(await list()).toString('utf8'))
          return await fastestInTurns(ROUNDS, {
            ours: list,
            limit: () => {
              memos.prepare('SELECT * FROM ZCLOUDRECORDING').all()
              for (const table of Object.keys(LIBRARY_ROWS)) index.prepare(`SELECT * FROM ${table}`).all()
              JSON.stringify(answer)
            },
          })
        } finally {
          memos.close()
        }
      }),
  },
]
