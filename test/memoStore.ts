/*
 * Fills the synced store's folder with a Voice Memos database made from plain titles, and reads
 * such a database back as plain objects. Tests can compare what they read before and after a
 * change. The folder is shared by the whole process, so it is removed when the running test
 * finishes, and makeMemoStore has to be called from within a test.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { onTestFinished } from 'vitest'
import { STORE_FILE, type StoreRow, writeStore } from '../scripts/sample-library/store.ts'
import { removeFolder, withTempFolder } from '../src/filesystem/tempFolder.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../src/voice-memos/syncedStore.ts'

export const storePath = join(SYNCED_STORE_RECORDINGS_DIR, STORE_FILE)

/** Gives this test's Mac a Voice Memos store, without sound, that holds recordings with these titles under `memo-0` and on. */
export async function makeMemoStore(titles: readonly string[], differences: Partial<StoreRow> = {}) {
  mkdirSync(SYNCED_STORE_RECORDINGS_DIR, { recursive: true })
  onTestFinished(() => removeFolder(SYNCED_STORE_RECORDINGS_DIR))
  // Each recording is a minute older than the one before it, so the titles come newest first. The
  // differences go into every row alike.
  const rows = titles.map((title, at) => ({
    uniqueId: `memo-${at}`,
    recordedAt: new Date(Date.UTC(2026, 0, 1) - at * 60_000),
    trashedAt: null,
    durationSeconds: at + 0.5,
    fileName: `${at}.m4a`,
    encryptedTitle: title,
    customLabel: null,
    labelForSorting: title,
    ...differences,
  }))
  // With three titles, two go into writeStore's first list and one into its second.
  const settled = Math.ceil(rows.length / 2)
  await withTempFolder('pellucrane-memos-', (work) =>
    writeStore(SYNCED_STORE_RECORDINGS_DIR, work, rows.slice(0, settled), rows.slice(settled)),
  )
}

/** Everything that a store holds, table by table, as long as it's whole. */
export function contentOf(path = storePath) {
  // Opened read-only, so that looking at a store can't change it.
  const store = new Database(path, { readonly: true })
  try {
    const check = store.pragma('integrity_check', { simple: true })
    if (check !== 'ok') throw new Error(String(check))
    const tables = store
      .prepare<[], string>("SELECT name FROM sqlite_schema WHERE type = 'table'")
      .pluck()
      .all()
    return Object.fromEntries(
      tables.map((table) => [
        table,
        store.prepare<[], Record<string, unknown>>(`SELECT * FROM "${table}"`).all(),
      ]),
    )
  } finally {
    store.close()
  }
}
