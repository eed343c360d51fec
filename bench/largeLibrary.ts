import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Database } from 'better-sqlite3'
import { writeStore } from '../scripts/sample-library/store.ts'
import { openWorkbenchIndex } from '../src/database/open.ts'
import { withTempFolder } from '../src/filesystem/tempFolder.ts'
import { finishSetup } from '../test/pastSetup.ts'
import { startServerProcess } from '../test/serverProcess.ts'
import { fillIndex } from './filledIndex.ts'

export const RECORDINGS = 5000

/** A Voice Memos store with these recordings; their files are empty. */
export function makeStore(folder: string, ids: readonly string[]) {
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

interface FilledHome {
  ids: readonly string[]
  index: Database
  home: string
  store: string
}

/** Lends a library in which everything is known of each recording. */
export const withFilledHome = <T>(work: (filled: FilledHome) => Promise<T>, recordings = RECORDINGS) =>
  withTempFolder('bench-library-', async (home) => {
    finishSetup(home)
    mkdirSync(join(home, 'index'))
    const index = openWorkbenchIndex(join(home, 'index', 'index.sqlite'))
    try {
      const ids = fillIndex(index, recordings)
      return await work({ ids, index, home, store: makeStore(home, ids) })
    } finally {
      index.close()
    }
  })

interface LargeLibrary extends FilledHome {
  /** Of the server, which is as far from whoever asks as it is from the window. */
  origin: string
}

/** Lends such a library together with a running server. */
export const withLargeLibrary = <T>(work: (library: LargeLibrary) => Promise<T>, recordings = RECORDINGS) =>
  withFilledHome(async (filled) => {
    const { origin, kill } = await startServerProcess(filled)
    try {
      return await work({ ...filled, origin })
    } finally {
      await kill()
    }
  }, recordings)
