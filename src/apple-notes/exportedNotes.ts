import type { ReadableIndex, WritableIndex } from '../database/access.ts'
import { columnsOf } from '../database/columns.ts'

/** The note in the app's folder that a track, or a working version, has. */
export interface ExportedNote {
  noteId: string
  /** Tells whether there is anything new to write. */
  contentHash: string
  exportedAt: string
}

/** A table of this folder's own, made with the first note that is written. */
const TABLE = 'lyric_note_exports'

export function getExportedNote(index: ReadableIndex, sourceId: string) {
  if (!columnsOf(index, TABLE).length) return null
  const row = index
    .prepare<[string], ExportedNote>(
      `SELECT note_id AS noteId, content_hash AS contentHash, exported_at AS exportedAt
       FROM ${TABLE} WHERE source_id = ?`,
    )
    .get(sourceId)
  return row ?? null
}

export function setExportedNote(index: WritableIndex, sourceId: string, note: ExportedNote) {
  index.exec(
    `CREATE TABLE IF NOT EXISTS ${TABLE} (
       source_id TEXT PRIMARY KEY,
       note_id TEXT NOT NULL,
       content_hash TEXT NOT NULL,
       exported_at TEXT NOT NULL
     )`,
  )
  index
    .prepare(
      `INSERT OR REPLACE INTO ${TABLE} (source_id, note_id, content_hash, exported_at)
       VALUES (@sourceId, @noteId, @contentHash, @exportedAt)`,
    )
    .run({ sourceId, ...note })
}
