import { existsSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import Database from 'better-sqlite3'
import { flushFile } from '../../filesystem/flushFile.ts'
import { WORKBENCH_BACKUPS_DIR } from '../../filesystem/paths.ts'
import { withTempFolder } from '../../filesystem/tempFolder.ts'
import { openRecordingsDb, pickColumn, quoteIdent, type RecordingsDb } from '../storeReader.ts'
import { SYNCED_STORE_RECORDINGS_DIR, syncedStoreDbPath, syncedStoreExists } from '../syncedStore.ts'
import { readRow, recordingsTableOf, titleColumnOf, WriteBackError } from './readStoreTitles.ts'
import { isVoiceMemosRunning, quitVoiceMemosIfRunning } from './voiceMemosApp.ts'

const QUIT_POLL_MS = 200

/** Voice Memos keeps what it has read, and would later write that over whatever came into the store meanwhile. */
export async function ensureVoiceMemosQuit({ quit = true, timeoutMs = 5000 } = {}) {
  if (quit) quitVoiceMemosIfRunning()
  const deadline = Date.now() + (quit ? timeoutMs : 0)
  while (isVoiceMemosRunning()) {
    if (Date.now() >= deadline) {
      throw new WriteBackError('Voice Memos is still running. Quit it first, then retry.')
    }
    await wait(QUIT_POLL_MS)
  }
}

/** Keeps a copy of the store, with what is still in its write-ahead log, and answers where it lies. */
export async function backupSyncedStoreDb({
  recordingsDir,
  backupsDir = WORKBENCH_BACKUPS_DIR,
}: {
  recordingsDir: string
  backupsDir?: string
}) {
  const dbPath = syncedStoreDbPath(recordingsDir)
  if (!existsSync(dbPath)) throw new WriteBackError(`Synced store DB not found at ${dbPath}`)
  const stamp = new Date().toISOString().replace(/[:.]/g, '-')
  const backup = join(backupsDir, `CloudRecordings-${stamp}.db`)
  // Only a whole copy gets the name of a backup, whatever ends this process.
  const copyWhole = async (folder: string) => {
    const copy = join(folder, 'copy.db')
    const store = openRecordingsDb(dbPath)
    try {
      await store.backup(copy)
    } finally {
      store.close()
    }
    // When somebody locks the store just then, SQLite's binding makes no copy and says nothing.
    openRecordingsDb(copy).close()
    await flushFile(copy)
    renameSync(copy, backup)
  }
  await withTempFolder('unfinished-', copyWhole, backupsDir)
  return backup
}

function openRecordingsDbWritable(dbPath: string) {
  const store = new Database(dbPath, { fileMustExist: true })
  // A Mac's disk says that it has written what a power cut can still take. Apple's own SQLite asks it to be sure.
  store.pragma('fullfsync = ON')
  return store
}

/** Where one recording's title stands. Whatever isn't as expected is refused. */
function findTitle(store: RecordingsDb, sourceId: string) {
  const table = recordingsTableOf(store)
  const { name, columns, uniqueIdColumn } = table
  if (uniqueIdColumn === null) {
    throw new WriteBackError(`Table ${name} has no unique-id column; cannot target a row safely`)
  }
  const titleColumn = titleColumnOf(table)
  const row = readRow(store, name, uniqueIdColumn, sourceId)
  if (!row) throw new WriteBackError(`No synced-store row with unique id ${sourceId}`)
  const title = row[titleColumn]
  return {
    table: name,
    uniqueIdColumn,
    titleColumn,
    sortColumn: pickColumn(columns, ['ZCUSTOMLABELFORSORTING']),
    previousTitle: typeof title === 'string' ? title : null,
  }
}

/** Changes one row, or nothing. */
function changeTitle(store: Database.Database, sourceId: string, newTitle: string) {
  const { uniqueIdColumn, ...found } = findTitle(store, sourceId)
  const columns = [found.titleColumn, found.sortColumn].filter((column) => column !== null)
  const { changes } = store
    .prepare(
      `UPDATE ${quoteIdent(found.table)} SET ${columns.map((column) => `${quoteIdent(column)} = @newTitle`).join(', ')}
        WHERE ${quoteIdent(uniqueIdColumn)} = @sourceId`,
    )
    .run({ newTitle, sourceId })
  if (changes !== 1) {
    throw new WriteBackError(`Expected exactly 1 row to change, got ${changes}; rolling back`)
  }
  return { ...found, changes }
}

export interface TitleWriteBackResult {
  sourceId: string
  previousTitle: string | null
  newTitle: string
  table: string
  titleColumn: string
  sortColumn: string | null
  changes: number
  /** Empty when none was made. */
  backupPath: string
}

/**
 * Names one recording in the store of Voice Memos itself. Nothing else ever writes there. The name shows on this Mac
 * alone; Voice Memos doesn't send it to other devices.
 */
export async function writeTitleToSyncedStore({
  sourceId,
  title,
  recordingsDir = SYNCED_STORE_RECORDINGS_DIR,
  skipAppCheck = false,
  skipBackup = false,
}: {
  sourceId: string
  title: string
  recordingsDir?: string
  skipAppCheck?: boolean
  skipBackup?: boolean
}): Promise<TitleWriteBackResult> {
  const newTitle = title.trim()
  if (!newTitle) throw new WriteBackError('Title must be non-empty')
  if (!syncedStoreExists(recordingsDir)) {
    throw new WriteBackError(`Synced Voice Memos store not found under ${recordingsDir}`)
  }
  if (!skipAppCheck) await ensureVoiceMemosQuit()
  const backupPath = skipBackup ? '' : await backupSyncedStoreDb({ recordingsDir })
  const dbPath = syncedStoreDbPath(recordingsDir)
  // Whoever opens the store for writing tidies its log when leaving, so one that is refused is only read.
  const reader = openRecordingsDb(dbPath)
  try {
    findTitle(reader, sourceId)
  } finally {
    reader.close()
  }
  // The user may have opened it again while the copy was made.
  if (!skipAppCheck) await ensureVoiceMemosQuit({ quit: false })
  const store = openRecordingsDbWritable(dbPath)
  try {
    const change = store.transaction(() => changeTitle(store, sourceId, newTitle))
    return { sourceId, newTitle, ...change.immediate(), backupPath }
  } finally {
    store.close()
  }
}
