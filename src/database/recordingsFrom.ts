import { existsSync } from 'node:fs'
import type { Database } from 'better-sqlite3'
import { logger } from '../diagnostics/logger.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { ReadableIndex } from './access.ts'
import { isDamage } from './indexFiles.ts'
import { PER_RECORDING_TABLES } from './resetFirstUse.ts'
import { withTransaction } from './transaction.ts'

/** With what outlives a fresh start, but for the names that deleted recordings have in Voice Memos. */
const TABLES = [
  ...PER_RECORDING_TABLES,
  'stem_analysis',
  'phone_transcriptions',
  'processing_requests',
  'routing_deliveries',
  'sync_announced',
  'sync_supplied_audio',
  'sync_outbox',
]

/** The recordings that the index says anything of. */
export const listKnownSourceIds = (index: ReadableIndex) =>
  new Set(
    index
      .prepare<[], string>(
        PER_RECORDING_TABLES.map((table) => `SELECT source_id FROM ${table}`).join(' UNION '),
      )
      .pluck()
      .all(),
  )

/** An index that was never upgraded may lack some columns. Numbers of rows are each index's own. */
const sharedColumns = (index: ReadableIndex, table: string) =>
  index
    .prepare<[string, string], string>(
      `SELECT name FROM pragma_table_info(?, 'main') WHERE name <> 'id'
       INTERSECT SELECT name FROM pragma_table_info(?, 'other')`,
    )
    .pluck()
    .all(table, table)
    .join(', ')

function copyRows(
  index: Database,
  table: string,
  condition: string,
  { conflict = 'IGNORE', values = [] as readonly string[] } = {},
) {
  const columns = sharedColumns(index, table)
  if (!columns) return
  const copy = `INSERT OR ${conflict} INTO main.${table} (${columns}) SELECT ${columns} FROM other.${table}`
  index.prepare(`${copy} WHERE ${condition}`).run(...values)
}

/** A note that has a track here keeps it: it would be offered for import again if that counted as taken back there. */
function copyNoteImports(index: Database) {
  const withTrack = `SELECT note_id FROM main.note_imports WHERE state <> 'removed' AND source_id NOT IN
    (SELECT source_id FROM main.recording_state WHERE state = 'deleted')`
  copyRows(index, 'note_imports', `is_meant(source_id) AND note_id NOT IN (${withTrack})`, {
    conflict: 'REPLACE',
  })
  copyRows(index, 'note_import_batches', 'batch_id IN (SELECT batch_id FROM main.note_imports)')
}

function isRead(work: () => void) {
  try {
    work()
    return true
  } catch (error) {
    if (!isDamage(error)) throw error
    logger.warn('index.damaged_part_left_out', { message: errorMessage(error) })
    return false
  }
}

/** A damaged page keeps SQLite from reading a table to its end, but not from finding what stands on the others. */
function copyWhatIsLeft(index: Database, table: string, ids: readonly string[]) {
  const [first, last] = [ids[0], ids.at(-1)]
  if (first === undefined || last === undefined) return
  const condition = 'source_id BETWEEN ? AND ? AND is_meant(source_id)'
  if (isRead(() => copyRows(index, table, condition, { values: [first, last] })) || first === last) return
  const half = Math.ceil(ids.length / 2)
  for (const some of [ids.slice(0, half), ids.slice(half)]) copyWhatIsLeft(index, table, some)
}

function copyTable(index: Database, table: string) {
  if (isRead(() => copyRows(index, table, 'is_meant(source_id)'))) return true
  isRead(() => {
    const ids = index.prepare<[], string>(
      `SELECT DISTINCT source_id FROM other.${table} WHERE is_meant(source_id) ORDER BY source_id`,
    )
    copyWhatIsLeft(index, table, ids.pluck().all())
  })
  return false
}

/**
 * Makes this index say of some recordings what another one does, and answers whether all of that could be read. A take whose
 * number another has here stays without a family, and joins it anew.
 */
export function bringRecordingsFrom(
  index: Database,
  otherPath: string,
  isMeant: (sourceId: string) => boolean,
) {
  index.function('is_meant', (sourceId) => Number(isMeant(String(sourceId))))
  withTransaction(index, () => {
    for (const table of [...TABLES, 'note_imports'])
      index.exec(`DELETE FROM ${table} WHERE is_meant(source_id)`)
  })
  if (!existsSync(otherPath)) return false
  if (!isRead(() => index.prepare('ATTACH ? AS other').run(otherPath))) return false
  // Not in one transaction: once a table turned out damaged, SQLite would read nothing more of that index in it.
  const areWhole = TABLES.map((table) => copyTable(index, table))
  // A memo that this index has words of may be gone from Voice Memos by now. Only the other one may know its name and date.
  isRead(() => copyRows(index, 'recordings', 'true'))
  return isRead(() => copyNoteImports(index)) && areWhole.every(Boolean)
}
