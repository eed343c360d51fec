import { createHash } from 'node:crypto'
import Database from 'better-sqlite3'
import { APP_DISPLAY_NAME } from '../app/product.ts'
import { ADDRESSES } from '../shared/buildSettings.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { resolvePreferredTitle } from './memoNames.ts'
import type { VoiceMemoRecord } from './types.ts'

/** Voice Memos' own database. Nobody documents it, and its tables and columns were renamed more than once. */
export type RecordingsDb = Pick<Database.Database, 'prepare'>

export interface StoreTable {
  name: string
  columns: string[]
}

const TITLE_COLUMN_CANDIDATES = ['ZENCRYPTEDTITLE', 'ZCUSTOMLABEL', 'ZTITLE']
const DATE_COLUMN_CANDIDATES = ['ZDATE', 'ZCREATIONDATE']
const DURATION_COLUMN_CANDIDATES = ['ZDURATION']
const PATH_COLUMN_CANDIDATES = ['ZPATH', 'ZENCRYPTEDPATH']
const UNIQUE_ID_COLUMN_CANDIDATES = ['ZUNIQUEID', 'ZIDENTIFIER']
const DELETED_COLUMN_CANDIDATES = ['ZTRASHEDDATE', 'ZDELETED', 'ZEVICTIONDATE']

/** Reached by any two of date, duration and path, or by one of them with a title and an id. */
const LEAST_SCORE = 4

/** Core Data counts from 2001. */
const COCOA_EPOCH_OFFSET_SECONDS = 978_307_200

/**
 * Voice Memos may be writing all the while. Its newest recordings are in the write-ahead log alone, which `immutable`
 * or a copy of the main file would miss.
 */
export function openRecordingsDb(path: string) {
  const store = new Database(path, { readonly: true, fileMustExist: true })
  try {
    // SQLite opens the log only when something is read, and a log that it can't open is a store that it can't open.
    store.pragma('schema_version')
    return store
  } catch (error) {
    store.close()
    throw error
  }
}

export const quoteIdent = (name: string) => `"${name.replaceAll('"', '""')}"`

export function introspectTables(store: RecordingsDb): StoreTable[] {
  const tables = store
    .prepare<[], string>(`SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT GLOB 'sqlite_*'`)
    .pluck()
  const columns = store.prepare<[string], string>('SELECT name FROM pragma_table_info(?)').pluck()
  return tables.all().map((name) => ({ name, columns: columns.all(name) }))
}

/** The first candidate there is, as the store spells it. */
export function pickColumn(columns: readonly string[], candidates: readonly string[]) {
  for (const candidate of candidates) {
    const column = columns.find((name) => name.toUpperCase() === candidate)
    if (column !== undefined) return column
  }
  return null
}

export function scoreTable({ name, columns }: StoreTable) {
  const dateColumn = pickColumn(columns, DATE_COLUMN_CANDIDATES)
  const durationColumn = pickColumn(columns, DURATION_COLUMN_CANDIDATES)
  const pathColumn = pickColumn(columns, PATH_COLUMN_CANDIDATES)
  const titleColumn = pickColumn(columns, TITLE_COLUMN_CANDIDATES)
  const uniqueIdColumn = pickColumn(columns, UNIQUE_ID_COLUMN_CANDIDATES)
  const deletedColumn = pickColumn(columns, DELETED_COLUMN_CANDIDATES)
  const score =
    (dateColumn ? 2 : 0) +
    (durationColumn ? 2 : 0) +
    (pathColumn ? 2 : 0) +
    (titleColumn ? 1 : 0) +
    (uniqueIdColumn ? 1 : 0)
  return {
    name,
    columns,
    score,
    dateColumn,
    durationColumn,
    pathColumn,
    titleColumn,
    uniqueIdColumn,
    deletedColumn,
  }
}

/** An old table with the same columns is still there and always empty, so the number of rows decides first. */
export function pickRecordingsTable(store: RecordingsDb) {
  const countRows = (table: string) =>
    store
      .prepare<[], number>(`SELECT count(*) FROM ${quoteIdent(table)}`)
      .pluck()
      .get() ?? 0
  const [table] = introspectTables(store)
    .map(scoreTable)
    .filter(({ score }) => score >= LEAST_SCORE)
    .map((scored) => ({ ...scored, rowCount: countRows(scored.name) }))
    .sort((a, b) => b.rowCount - a.rowCount || b.score - a.score)
  return table ?? null
}

export function countRecordings(store: RecordingsDb) {
  const table = pickRecordingsTable(store)
  return table && { table: table.name, count: table.rowCount }
}

/** A damaged date is an unknown one, not one in a far-off year. */
export function coreDataTimestampToIso(seconds: number | null) {
  if (seconds === null) return null
  const date = new Date((seconds + COCOA_EPOCH_OFFSET_SECONDS) * 1000)
  const year = date.getUTCFullYear()
  return year >= 1980 && year <= 2200 ? date.toISOString() : null
}

export const normalizeDurationSeconds = (seconds: number | null) =>
  seconds !== null && Number.isFinite(seconds) && seconds >= 0 ? seconds : null

/** The index knows a recording by this id, so the same row must get the same one in every version. */
export function deriveSourceId(
  stableId: string | null,
  facts: Pick<VoiceMemoRecord, 'originalRelativePath' | 'recordedAt' | 'durationSeconds'>,
) {
  if (stableId?.trim()) return stableId
  const { originalRelativePath, recordedAt, durationSeconds } = facts
  // The last place is for a file's size, which the store doesn't know. Ids in use were made with it left empty.
  const text = [originalRelativePath, recordedAt, durationSeconds, null].join('|')
  return `composite:${createHash('sha256').update(text).digest('hex')}`
}

function isDeleted(column: string, value: unknown) {
  if (/date/i.test(column)) return value !== null
  return value === null ? null : Boolean(value)
}

export const numberOrNull = (value: unknown) => (typeof value === 'number' ? value : null)
const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null)

export interface AudioFile {
  path: string
  sizeBytes: number
}

/** Newest first. */
export function readRecordings(
  store: RecordingsDb,
  options: { limit: number; deviceId: string; findAudio: (relativePath: string) => AudioFile | null },
): VoiceMemoRecord[] {
  const table = pickRecordingsTable(store)
  if (!table) return []
  const { dateColumn, durationColumn, pathColumn, uniqueIdColumn, deletedColumn } = table
  const order = dateColumn ? `ORDER BY ${quoteIdent(dateColumn)} DESC` : ''
  return store
    .prepare<[number], Record<string, unknown>>(`SELECT * FROM ${quoteIdent(table.name)} ${order} LIMIT ?`)
    .all(options.limit)
    .map((row) => {
      const field = (column: string | null) => (column ? row[column] : null)
      const originalRelativePath = textOrNull(field(pathColumn)) || null
      const recordedAt = coreDataTimestampToIso(numberOrNull(field(dateColumn)))
      const durationSeconds = normalizeDurationSeconds(numberOrNull(field(durationColumn)))
      const stableId = textOrNull(field(uniqueIdColumn))
      const audio = originalRelativePath ? options.findAudio(originalRelativePath) : null
      return {
        sourceId: deriveSourceId(stableId, { originalRelativePath, recordedAt, durationSeconds }),
        deviceId: options.deviceId,
        title: resolvePreferredTitle(row),
        recordedAt,
        durationSeconds,
        originalRelativePath,
        resolvedBackupPath: audio?.path ?? null,
        fileSizeBytes: audio?.sizeBytes ?? null,
        deleted: deletedColumn ? isDeleted(deletedColumn, row[deletedColumn]) : null,
        rawMetadata: row,
      }
    })
}

export const isNativeModuleLoadError = (error: unknown) =>
  error instanceof Error &&
  (('code' in error && error.code === 'ERR_DLOPEN_FAILED') ||
    /dlopen|better_sqlite3\.node|NODE_MODULE_VERSION/i.test(error.message))

/** SQLite did open the store, so no permission is missing. */
export const isDamagedOrBusy = (error: unknown) =>
  error instanceof Database.SqliteError && /^SQLITE_(?:NOTADB|CORRUPT|BUSY)/.test(error.code)

/**
 * Without Full Disk Access the store can be seen but not opened, and SQLite says no more than that. A broken copy of
 * the app fails at the same place, and its user must not be sent to grant a permission.
 */
export function voiceMemosOpenFailureMessage(error: unknown) {
  const reason = errorMessage(error)
  return isNativeModuleLoadError(error)
    ? `${APP_DISPLAY_NAME} couldn't load its database component, so this copy of the app can't read anything. Full Disk Access isn't the problem. Download ${APP_DISPLAY_NAME} again from ${ADDRESSES.webSite} and replace this copy, or use Report a Problem. (${reason})`
    : `Full Disk Access is needed to read the Voice Memos library. Grant it to ${APP_DISPLAY_NAME} in System Settings → Privacy & Security → Full Disk Access, then quit and reopen the app. (${reason})`
}
