import type { ReadableIndex, WritableIndex } from './access.ts'
import { type AppleNoteRow, getAppleNote } from './appleNotes.ts'
import { effectiveLyricVerdict } from './lyricVerdict.ts'

/**
 * Makes a stored note the working version of another: the app's copy, which the user edits in its place. It stays
 * among the lyrics whatever the detector makes of the edited text.
 */
export function markAppleNoteCopy(index: WritableIndex, copyId: string, original: AppleNoteRow) {
  const verdict = effectiveLyricVerdict(original)
  index
    .prepare(
      'UPDATE apple_notes SET derived_from_note_id = ?, triage = ?, lyric_override = ? WHERE note_id = ?',
    )
    .run(
      original.noteId,
      original.triage === 'trash' ? null : original.triage,
      verdict === 'lyrics' || verdict === 'maybe' ? 'lyrics' : original.lyricOverride,
      copyId,
    )
}

/** The newest working version of a note, trashed or not. */
export function getAppleNoteCopy(index: ReadableIndex, originalId: string) {
  const id = index
    .prepare<[string], string>(
      'SELECT note_id FROM apple_notes WHERE derived_from_note_id = ? ORDER BY modified_at DESC LIMIT 1',
    )
    .pluck()
    .get(originalId)
  return id === undefined ? null : getAppleNote(index, id)
}

/** Remembers who gave a working version its title; the machine's last one stays known beside the user's. */
export function recordAppleNoteTitle(
  index: WritableIndex,
  noteId: string,
  source: 'user' | 'machine',
  title: string,
) {
  if (source === 'user')
    index.prepare('UPDATE apple_notes SET title_user_edited = 1 WHERE note_id = ?').run(noteId)
  else
    index
      .prepare('UPDATE apple_notes SET machine_title = ?, title_user_edited = 0 WHERE note_id = ?')
      .run(title, noteId)
}

/** Nobody gave the working version its title: it's the first line of the song. */
export function forgetAppleNoteTitle(index: WritableIndex, noteId: string) {
  index
    .prepare('UPDATE apple_notes SET machine_title = NULL, title_user_edited = 0 WHERE note_id = ?')
    .run(noteId)
}
