import { randomUUID } from 'node:crypto'
import type { ReadableIndex, WritableIndex } from '../database/access.ts'
import {
  type AppleNoteRow,
  getAppleNote,
  setAppleNoteTriage,
  upsertAppleNote,
  WORKING_VERSION_ID_PREFIX,
} from '../database/appleNotes.ts'
import {
  forgetAppleNoteTitle,
  getAppleNoteCopy,
  markAppleNoteCopy,
  recordAppleNoteTitle,
} from '../database/appleNoteVersions.ts'
import { withTransaction } from '../database/transaction.ts'
import { type AppleNoteEdit, editedNote, type NoteText } from './editedNote.ts'
import { readNoteChords, readNoteMarks, writeNoteChords, writeNoteMarks } from './formattingStore.ts'
import { assessLyrics } from './lyricDetection.ts'
import { sameTitle, titleFromBodyText } from './noteTitles.ts'

/** The same in both products: it names no folder of Notes, where a working version never is. */
const WORKING_VERSION_FOLDER = 'PelluCrane'

export class AppleNoteNotFoundError extends Error {
  override name = 'AppleNoteNotFoundError'

  constructor(noteId: string) {
    super(`Note not found: ${noteId}`)
  }
}

/** The user's own note and the newest version of it that the app has. Either may be missing. */
function findVersions(index: ReadableIndex, noteId: string) {
  const note = getAppleNote(index, noteId)
  if (!note) throw new AppleNoteNotFoundError(noteId)
  return note.derivedFromNoteId
    ? { note, original: getAppleNote(index, note.derivedFromNoteId), version: note }
    : { note, original: note, version: getAppleNoteCopy(index, noteId) }
}

function beforeEdit(index: ReadableIndex, shown: AppleNoteRow): NoteText {
  const { noteId, bodyText, derivedFromNoteId, machineTitle, titleUserEdited } = shown
  const title = shown.title?.trim() || titleFromBodyText(bodyText) || 'Untitled note'
  return {
    title,
    bodyText,
    marks: readNoteMarks(index, noteId),
    chords: readNoteChords(index, noteId),
    isTitleOurs: derivedFromNoteId !== null && (titleUserEdited || sameTitle(title, machineTitle)),
  }
}

/**
 * Saves what was edited in the app's working version of a note, which the first edit makes. The user's own note stays as it
 * is, here and in Apple Notes.
 */
export const editAppleNote = (
  index: WritableIndex,
  noteId: string,
  edit: AppleNoteEdit,
  { source = 'user' }: { source?: 'user' | 'machine' } = {},
): AppleNoteRow =>
  // A version that isn't marked as one yet would be taken for a note that has left Notes.
  withTransaction(index, () => {
    const { note, original, version } = findVersions(index, noteId)
    const before = beforeEdit(index, version ?? note)
    const { title, bodyText, isTitleOurs, marks, chords } = editedNote(before, edit)

    const id = version?.noteId ?? WORKING_VERSION_ID_PREFIX + randomUUID()
    const now = new Date().toISOString()
    const { verdict, score } = assessLyrics(bodyText)
    upsertAppleNote(index, {
      noteId: id,
      title,
      bodyText,
      folder: WORKING_VERSION_FOLDER,
      createdAt: version?.createdAt || original?.createdAt || now,
      modifiedAt: now,
      syncedAt: now,
      lyricVerdict: verdict,
      lyricScore: score,
    })
    writeNoteMarks(index, id, marks)
    writeNoteChords(index, id, chords)
    if (!version) markAppleNoteCopy(index, id, note)
    else if (version.triage === 'trash') {
      setAppleNoteTriage(index, id, original?.triage === 'trash' ? null : (original?.triage ?? null))
    }
    if (!isTitleOurs) forgetAppleNoteTitle(index, id)
    else if (title !== before.title || source === 'machine') recordAppleNoteTitle(index, id, source, title)

    const saved = getAppleNote(index, id)
    if (!saved) throw new Error(`The working version of ${noteId} was not saved`)
    return saved
  })
