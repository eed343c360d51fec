import { spawn } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import Database from 'better-sqlite3'
import { writeStore } from '../scripts/sample-library/store.ts'
import { openWorkbenchIndex } from '../src/database/open.ts'
import { withTempFolder } from '../src/filesystem/tempFolder.ts'
import { syncedStoreDbPath } from '../src/voice-memos/syncedStore.ts'
import { fillIndex } from './filledIndex.ts'
import { fastestInTurns } from './inTurns.ts'
import { LIBRARY_ROWS } from './libraryRows.ts'

const RECORDINGS = 5000
const ROUNDS = 7

/** A Voice Memos store with these recordings; their files are empty. */
function makeStore(folder: string, ids: readonly string[]) {
  const store = join(folder, 'store')
  const work = join(folder, 'work')
  for (const path of [store, work]) mkdirSync(path)
  const rows = ids.map((uniqueId, at) => ({
    uniqueId,
    recordedAt: new Date(Date.UTC(2026, 0, 1, at)),
    trashedAt: null,
    durationSeconds: 96,
    fileName: `${uniqueId}.m4a`,
    encryptedTitle: `New Recording ${at}`,
    customLabel: null,
    labelForSorting: `New Recording ${at}`,
  }))
  for (const { fileName } of rows) writeFileSync(join(store, fileName), '')
  writeStore(store, work, rows, [])
  return store
}

/** The real server with this home folder, as far from whoever asks as it is from the window. */
async function startServer(home: string, store: string) {
  const server = spawn(process.execPath, [fileURLToPath(new URL('./apiServer.js', import.meta.url))], {
    env: { ...process.env, PELLUCRANE_HOME: home, PELLUCRANE_SYNCED_STORE_DIR: store },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  for await (const line of createInterface(server.stdout)) {
    const [origin] = /http:\S+/.exec(line) ?? []
    if (origin) return { server, origin }
  }
  throw new Error('The server ended before it listened')
}

export default [
  {
    name: `the list of ${RECORDINGS} recordings, as the window asks for it`,
    limitName: 'the same rows in plain SQL, and the answer as JSON',
    aim: 2,
    run: () =>
      withTempFolder('bench-recordings-', async (folder) => {
        mkdirSync(join(folder, 'index'))
        const index = openWorkbenchIndex(join(folder, 'index', 'index.sqlite'))
        const store = makeStore(folder, fillIndex(index, RECORDINGS))
        const memos = new Database(syncedStoreDbPath(store), { readonly: true })
        const { server, origin } = await startServer(folder, store)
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
          server.kill()
          memos.close()
          index.close()
        }
      }),
  },
]
