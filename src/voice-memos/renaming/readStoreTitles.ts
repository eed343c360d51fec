import { SYNCED_STORE_DEVICE_ID } from '../../shared/sourceIds.ts'
import { memoTitles, orderFindTitleCandidates } from '../memoNames.ts'
import {
  coreDataTimestampToIso,
  normalizeDurationSeconds,
  numberOrNull,
  openRecordingsDb,
  pickColumn,
  pickRecordingsTable,
  quoteIdent,
  type RecordingsDb,
  readRecordings,
} from '../storeReader.ts'
import { SYNCED_STORE_RECORDINGS_DIR, syncedStoreDbPath, syncedStoreExists } from '../syncedStore.ts'

/** As SQLite counts. */
const ALL = -1

/** Nothing was written. People read the message as it stands. */
export class WriteBackError extends Error {
  override name = 'WriteBackError'
}

/** The store is there, but not as this app knows it, so nobody guesses what a column of it means. */
export function recordingsTableOf(store: RecordingsDb) {
  const table = pickRecordingsTable(store)
  if (!table) throw new WriteBackError('No recordings table found in synced store DB')
  return table
}

type RecordingsTable = ReturnType<typeof recordingsTableOf>

export function titleColumnOf({ name, titleColumn }: RecordingsTable) {
  if (titleColumn === null) throw new WriteBackError(`Table ${name} has no title column; cannot write back`)
  return titleColumn
}

type Row = Record<string, unknown>

/** Undefined when there is no recording of this id. */
export const readRow = (store: RecordingsDb, table: string, uniqueIdColumn: string, sourceId: string) =>
  store
    .prepare<[string], Row>(`SELECT * FROM ${quoteIdent(table)} WHERE ${quoteIdent(uniqueIdColumn)} = ?`)
    .get(sourceId)

/** Lends the store as it is at this moment, also while Voice Memos works on it; null when there is none. */
function askStore<T>(folder: string, ask: (store: RecordingsDb, table: RecordingsTable) => T) {
  if (!syncedStoreExists(folder)) return null
  const store = openRecordingsDb(syncedStoreDbPath(folder))
  try {
    return ask(store, recordingsTableOf(store))
  } finally {
    store.close()
  }
}

/** Lends a recording's row of the store; it's empty when the store doesn't have the recording. */
const askForRow = <T>(sourceId: string, folder: string, ask: (row: Row, table: RecordingsTable) => T) =>
  askStore(folder, (store, table) => {
    const { name, uniqueIdColumn } = table
    return uniqueIdColumn === null ? null : ask(readRow(store, name, uniqueIdColumn, sourceId) ?? {}, table)
  })

/** What a title written straight into the store would take the place of. */
export const readSyncedStoreTitle = (sourceId: string, folder = SYNCED_STORE_RECORDINGS_DIR) =>
  askForRow(sourceId, folder, (row, table) => {
    const title = row[titleColumnOf(table)]
    return typeof title === 'string' ? title : null
  })

/** Every title under which Voice Memos may list the recording. */
export const readSyncedStoreTitleCandidates = (sourceId: string, folder = SYNCED_STORE_RECORDINGS_DIR) =>
  askForRow(sourceId, folder, (row) => [...new Set(memoTitles({ title: null, rawMetadata: row }))]) ?? []

/** Every title under which Voice Memos may list the recording, first those that its window is likely to show. */
export const readSyncedStoreFindCandidates = (sourceId: string, folder = SYNCED_STORE_RECORDINGS_DIR) =>
  orderFindTitleCandidates(readSyncedStoreTitleCandidates(sourceId, folder))

/** Whether Voice Memos has taken the title in. */
export const titlePersistedInSyncedStore = (
  sourceId: string,
  newTitle: string,
  folder = SYNCED_STORE_RECORDINGS_DIR,
) => readSyncedStoreTitleCandidates(sourceId, folder).includes(newTitle.trim())

/** Tells recordings of one name apart. */
export function readSyncedStoreRecordingMeta(sourceId: string, folder = SYNCED_STORE_RECORDINGS_DIR) {
  const facts = askForRow(sourceId, folder, (row, { columns }) => {
    const numberIn = (column: string) => numberOrNull(row[pickColumn(columns, [column]) ?? ''])
    return {
      dateIso: coreDataTimestampToIso(numberIn('ZDATE')),
      durationSeconds: normalizeDurationSeconds(numberIn('ZDURATION')),
    }
  })
  return facts ?? { dateIso: null, durationSeconds: null }
}

/** Whether the window may list another recording under this title, too, be its accents encoded in another way. */
export const isTitleOfAnother = (sourceId: string, title: string, folder = SYNCED_STORE_RECORDINGS_DIR) =>
  askStore(folder, (store) =>
    readRecordings(store, { limit: ALL, deviceId: SYNCED_STORE_DEVICE_ID, findAudio: () => null }).some(
      (memo) =>
        memo.sourceId !== sourceId &&
        memo.deleted !== true &&
        memoTitles(memo).some((other) => other.normalize() === title.normalize()),
    ),
  ) ?? false
