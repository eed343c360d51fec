import type { WritableIndex } from '../database/access.ts'
import { changeByIds } from '../database/byIds.ts'

/** A table of this folder's own, for notes that have left the library: an account may only be offline. */
function prepareTable(index: WritableIndex) {
  index.exec(
    `CREATE TABLE IF NOT EXISTS remembered_notes (
       note_id TEXT PRIMARY KEY,
       lyric_override TEXT,
       triage TEXT,
       links TEXT NOT NULL
     )`,
  )
}

/** Keeps what the user said of notes that are about to go: their verdict, their sorting, and which links are right or wrong. */
export function rememberNotes(index: WritableIndex, noteIds: readonly string[]) {
  prepareTable(index)
  changeByIds(
    index,
    `INSERT OR REPLACE INTO remembered_notes (note_id, lyric_override, triage, links)
     SELECT note_id, lyric_override, triage, (
       SELECT json_group_array(json_array(target_kind, target_id, score, origin)) FROM apple_note_links AS link
       WHERE link.note_id = apple_notes.note_id AND origin <> 'auto'
     )
     FROM apple_notes WHERE note_id IN ($ids)`,
    noteIds,
  )
}

/** Gives notes that have just come to the library what the user said of them before, if they were there. */
export function recallNotes(index: WritableIndex, noteIds: readonly string[]) {
  prepareTable(index)
  for (const sql of [
    `UPDATE apple_notes SET (lyric_override, triage) = (
       SELECT lyric_override, triage FROM remembered_notes AS said WHERE said.note_id = apple_notes.note_id
     ) WHERE note_id IN ($ids)`,
    `INSERT INTO apple_note_links (note_id, target_kind, target_id, score, origin)
     SELECT note_id, link.value ->> 0, link.value ->> 1, link.value ->> 2, link.value ->> 3
     FROM remembered_notes, json_each(links) AS link WHERE note_id IN ($ids)`,
    'DELETE FROM remembered_notes WHERE note_id IN ($ids)',
  ]) {
    changeByIds(index, sql, noteIds)
  }
}
