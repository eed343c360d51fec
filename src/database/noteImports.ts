import type { ImportBatchSummary } from '../shared/notesImport.ts'
import type { ReadableIndex, WritableIndex } from './access.ts'
import { insertSql, selectList } from './recordSql.ts'

/** A note that was imported, and what it became. */
export interface NoteImportRow {
  noteId: string
  sourceId: string
  batchId: string
  /** Of the words and the title that the track was given. */
  importedHash: string
  importedTitle: string
  importedAt: string
  /** "kept" tracks were changed by the user and have left their batch; a "removed" note may be imported again. */
  state: 'live' | 'removed' | 'kept'
}

const COLUMNS = {
  noteId: 'note_id',
  sourceId: 'source_id',
  batchId: 'batch_id',
  importedHash: 'imported_hash',
  importedTitle: 'imported_title',
  importedAt: 'imported_at',
  state: 'state',
} as const satisfies Record<keyof NoteImportRow, string>

const SELECT_IMPORTS = `SELECT ${selectList(COLUMNS)} FROM note_imports`

export const listNoteImports = (index: ReadableIndex) =>
  index.prepare<[], NoteImportRow>(SELECT_IMPORTS).all()

/** What became of the tracks, by the notes' ids. One that the user deleted is as good as taken back. */
export function listNoteImportStates(index: ReadableIndex) {
  const rows = index
    .prepare<[], Pick<NoteImportRow, 'noteId' | 'state'>>(
      `SELECT note_id AS noteId, CASE
         WHEN source_id IN (SELECT source_id FROM recording_state WHERE state = 'deleted') THEN 'removed'
         ELSE state
       END AS state
       FROM note_imports`,
    )
    .all()
  return new Map(rows.map(({ noteId, state }) => [noteId, state]))
}

/** The imported notes of a batch that no undo has settled yet, in the order of their import. */
export const listLiveNoteImports = (index: ReadableIndex, batchId: string) =>
  index
    .prepare<[string], NoteImportRow>(
      `${SELECT_IMPORTS} WHERE batch_id = ? AND state = 'live' ORDER BY rowid`,
    )
    .all(batchId)

/** Replaces the row of a note whose track was removed. */
export function storeNoteImport(index: WritableIndex, row: NoteImportRow) {
  index.prepare(insertSql('note_imports', COLUMNS).replace('INSERT', 'INSERT OR REPLACE')).run(row)
}

export function settleNoteImport(index: WritableIndex, noteId: string, state: 'removed' | 'kept') {
  index.prepare('UPDATE note_imports SET state = ? WHERE note_id = ?').run(state, noteId)
}

/** A track whose import was taken back is there again, since somebody was still typing on it. */
export function keepRemovedNoteImport(index: WritableIndex, track: string) {
  index.prepare("UPDATE note_imports SET state = 'kept' WHERE source_id = ? AND state = 'removed'").run(track)
}

/** The words of an imported track are a recording's now. Once that is deleted, the note may be imported again. */
export function handNoteImportOver(index: WritableIndex, track: string, recording: string) {
  index.prepare('UPDATE note_imports SET source_id = ? WHERE source_id = ?').run(recording, track)
}

/** A batch that grows keeps the time of its first step. What comes after an undo in its midst can be undone as well. */
export function addToNoteImportBatch(index: WritableIndex, batchId: string, at: string, count: number) {
  index
    .prepare(
      `INSERT INTO note_import_batches (batch_id, created_at, count) VALUES (?, ?, ?)
       ON CONFLICT (batch_id) DO UPDATE SET count = count + excluded.count,
         undone_at = CASE WHEN excluded.count > 0 THEN NULL ELSE undone_at END`,
    )
    .run(batchId, at, count)
}

export function stampNoteImportUndone(index: WritableIndex, batchId: string, at: string) {
  index.prepare('UPDATE note_import_batches SET undone_at = ? WHERE batch_id = ?').run(at, batchId)
}

/** The newest first, but for those that brought nothing. */
export const listNoteImportBatches = (index: ReadableIndex, limit: number) =>
  index
    .prepare<[number], ImportBatchSummary>(
      `SELECT batch_id AS batchId, created_at AS createdAt, count, undone_at AS undoneAt,
         (SELECT count(*) FROM note_imports AS note
          WHERE note.batch_id = batch.batch_id AND note.state = 'live') AS live
       FROM note_import_batches AS batch WHERE count > 0 ORDER BY created_at DESC, rowid DESC LIMIT ?`,
    )
    .all(limit)

/** The notes that a recording has words of, unless the user said that it hasn't, or deleted it. */
export const listNoteIdsWithRecording = (index: ReadableIndex) =>
  new Set(
    index
      .prepare<[], string>(
        `SELECT note_id FROM apple_note_links
         WHERE target_kind = 'recording' AND origin <> 'dismissed'
           AND target_id NOT IN (SELECT source_id FROM recording_state WHERE state = 'deleted')`,
      )
      .pluck()
      .all(),
  )
