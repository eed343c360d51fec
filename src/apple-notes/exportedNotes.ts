import type { WritableIndex } from '../database/access.ts'
import { changeByIds } from '../database/byIds.ts'
import { addMissingColumns } from '../database/columns.ts'
import { CLEARED_TRANSCRIPT_BACKEND } from '../shared/opBuilders.ts'

/** The note in the app's folder that a track, or a working version, has. */
export interface ExportedNote {
  /** Empty from before Notes is asked to make the note until it has answered. */
  noteId: string
  /** Tells whether there is anything new to write. */
  contentHash: string
  /** Tells whether the user has written in the note since. Null where an earlier version wrote it and no export was made since. */
  wordsHash: string | null
  /**
   * Of the words below the title and the facts. A track that has them one day gets the note, should this track be gone. Null
   * where an earlier version wrote the note.
   */
  lyricsHash: string | null
  /** What Notes calls the sound that the app attached; empty where it attached none. Any other attachment is the user's. */
  soundName: string
  exportedAt: string
}

/** A table of this folder's own. */
function prepareTable(index: WritableIndex) {
  index.exec(
    `CREATE TABLE IF NOT EXISTS lyric_note_exports (
       source_id TEXT PRIMARY KEY,
       note_id TEXT NOT NULL,
       content_hash TEXT NOT NULL,
       exported_at TEXT NOT NULL
     )`,
  )
  addMissingColumns(index, 'lyric_note_exports', {
    words_hash: 'TEXT',
    lyrics_hash: 'TEXT',
    sound_name: "TEXT NOT NULL DEFAULT ''",
  })
}

const SELECT_NOTES = `SELECT note_id AS noteId, content_hash AS contentHash, words_hash AS wordsHash,
  lyrics_hash AS lyricsHash, sound_name AS soundName, exported_at AS exportedAt, source_id AS sourceId
  FROM lyric_note_exports`

export function listExportedNotes(index: WritableIndex) {
  prepareTable(index)
  return index.prepare<[], ExportedNote & { sourceId: string }>(SELECT_NOTES).all()
}

export function getExportedNote(index: WritableIndex, sourceId: string) {
  prepareTable(index)
  const row = index
    .prepare<[string], ExportedNote & { sourceId: string }>(`${SELECT_NOTES} WHERE source_id = ?`)
    .get(sourceId)
  return row ?? null
}

export function listExportedNoteIds(index: WritableIndex) {
  prepareTable(index)
  return new Set(index.prepare<[], string>('SELECT note_id FROM lyric_note_exports').pluck().all())
}

export function setExportedNote(index: WritableIndex, sourceId: string, note: ExportedNote) {
  prepareTable(index)
  index
    .prepare(
      `INSERT OR REPLACE INTO lyric_note_exports
         (source_id, note_id, content_hash, words_hash, lyrics_hash, sound_name, exported_at)
       VALUES (@sourceId, @noteId, @contentHash, @wordsHash, @lyricsHash, @soundName, @exportedAt)`,
    )
    .run({ sourceId, ...note })
}

/** Takes over what another index knows of these notes. Each has one track, which may be another by now. */
export function bringExportedNotes(
  index: WritableIndex,
  notes: readonly (ExportedNote & { sourceId: string })[],
) {
  if (!notes.length) return
  prepareTable(index)
  const ids = notes.map(({ noteId }) => noteId)
  changeByIds(index, 'DELETE FROM lyric_note_exports WHERE note_id IN ($ids)', ids)
  for (const note of notes) setExportedNote(index, note.sourceId, note)
}

/**
 * Hands the note of a track that is gone to the recording made on it, or to a new one with the same words: the song would
 * stand in Notes twice. One with sound stays: it may be the last there is of it.
 */
export function inheritExportedNote(
  index: WritableIndex,
  heir: { sourceId: string; madeOn: string; wordsHash: string; lyricsHash: string },
  ids: ReadonlySet<string>,
) {
  prepareTable(index)
  const left = index
    .prepare<[typeof heir], ExportedNote & { sourceId: string }>(
      // An earlier version didn't tell the lyrics from the rest of a note.
      `${SELECT_NOTES} WHERE source_id = @madeOn OR (
         (lyrics_hash = @lyricsHash OR words_hash = @wordsHash) AND sound_name = '' AND source_id NOT IN (
           SELECT source_id FROM transcripts
           WHERE source_id NOT IN (SELECT source_id FROM recording_state WHERE state = 'deleted')
           UNION SELECT 'note:' || note_id FROM apple_notes
         )
       )`,
    )
    .all(heir)
    .find(({ noteId }) => ids.has(noteId))
  if (!left) return null
  index
    .prepare('UPDATE lyric_note_exports SET source_id = ? WHERE source_id = ?')
    .run(heir.sourceId, left.sourceId)
  return left
}

/** The notes of tracks that have lost their words are the user's now: what was typed may be nowhere else any more. */
export function leaveLostWordsInNotes(index: WritableIndex) {
  prepareTable(index)
  // No text has an empty hash, so the track's next words go into a new note beside this one.
  index.exec(
    `UPDATE lyric_note_exports SET words_hash = ''
     WHERE source_id NOT LIKE 'note:%' AND source_id NOT IN (
       SELECT source_id FROM transcripts WHERE transcribe_backend <> '${CLEARED_TRANSCRIPT_BACKEND}')`,
  )
}

export function setExportedWords(index: WritableIndex, noteId: string, wordsHash: string) {
  prepareTable(index)
  index.prepare('UPDATE lyric_note_exports SET words_hash = ? WHERE note_id = ?').run(wordsHash, noteId)
}

export function getExportedSound(index: WritableIndex, noteId: string) {
  prepareTable(index)
  return index
    .prepare<[string], string>('SELECT sound_name FROM lyric_note_exports WHERE note_id = ?')
    .pluck()
    .get(noteId)
}

export function setExportedSound(index: WritableIndex, noteId: string, soundName: string) {
  prepareTable(index)
  index.prepare('UPDATE lyric_note_exports SET sound_name = ? WHERE note_id = ?').run(soundName, noteId)
}
