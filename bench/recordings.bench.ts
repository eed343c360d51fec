/*
 * Times the list of recordings as a running server answers it over HTTP, in two cases. In the
 * first each question is new, so the answer has to be made again; in the second the client shows
 * the tag of the answer it has and expects to hear that it still holds.
 */
import { setTimeout } from 'node:timers/promises'
import Database from 'better-sqlite3'
import { CompositeSource } from '../src/library/compositeSource.ts'
import { SyncedStoreSource, syncedStoreDbPath } from '../src/voice-memos/syncedStore.ts'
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
          // The very same question would get the answer that was kept.
          let limit = RECORDINGS
          // Counting up makes each address a new one: 5000 for the answer below, then 5001, 5002
          // and so on in the rounds. The limit never falls below the number of recordings, so it
          // cuts none of them off.
          const list = async () => (await fetch(`${origin}/api/recordings?limit=${limit++}`)).arrayBuffer()
          // Fetched once outside the rounds, so that the other side has the same answer to turn
          // into JSON.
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
  {
    name: `the same list when nothing has changed since`,
    limitName: 'asking the sources for their recordings',
    aim: 1.5,
    run: () =>
      withLargeLibrary(async ({ store, origin }) => {
        // Unlike above, the address stays the same, since the tag belongs to the answer for just
        // this question.
        const url = `${origin}/api/recordings?limit=${RECORDINGS}`
        // Just after a change, here that of filling the library, an answer has no tag.
        await setTimeout(200)
        const first = await fetch(url)
        // Reads the body to its end, so that the first answer is over before the rounds start.
        await first.arrayBuffer()
        const tag = first.headers.get('etag')
        if (tag === null) throw new Error('The list has no tag')
        const sources = new CompositeSource({ synced: new SyncedStoreSource(store) })
        return fastestInTurns(ROUNDS * 2, {
          ours: async () => {
            const { status } = await fetch(url, { headers: { 'If-None-Match': tag } })
            // A full answer would otherwise pass for a slow round, and the bench would time
            // something else than its name says.
            if (status !== 304) throw new Error(`The list was answered ${status}`)
          },
          limit: () => sources.listRecordings({ limit: RECORDINGS }),
        })
      }),
  },
]
