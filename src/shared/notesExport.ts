import type { NotesAccessStatus } from './notesAccess.ts'

/** What writing a note came to: it stood there just so, was rewritten in place, or is new. */
export type NoteOutcome = 'unchanged' | 'updated' | 'created'

/** What became of a track's sound in its note. */
export type NoteAudioResult =
  | {
      /** "none" was tried; "unchanged" means that the note has some already. */
      audio: 'none' | 'unchanged' | 'attached'
    }
  | { audio: 'failed'; audioError: string }

/** Set where the note is a second one: the user has changed the first, which is theirs since. */
export interface BesideChanged {
  besideChanged?: true
}

/** What became of a track that was sent. */
export type NoteSent = NoteAudioResult & BesideChanged

/** The answer of POST `/api/recordings/:id/export-note`. */
export type NoteExportReply = { ok: true; noteTitle: string; outcome: NoteOutcome } & NoteSent

/** How far the export of all lyrics is; the answer of `/api/notes/export-lyrics`. */
export interface LyricsExportStatus extends Record<NoteOutcome | 'failed', number> {
  /** "idle" until one is started; a finished one stays until the next. */
  state: 'idle' | 'running' | 'done' | 'failed'
  total: number
  /** Notes that were gone through. */
  done: number
  /** The titles of the notes that were written anew, and lost the sound that they had. */
  soundless: readonly string[]
  /** Notes that were made beside one that the user has changed. */
  besideChanged: number
  /** What stopped the export, else why the first of the failed notes failed. */
  error: string | null
  /** Set when it was Notes that stopped it. */
  errorCode: Exclude<NotesAccessStatus, 'granted'> | null
}

export const NO_LYRICS_EXPORT: LyricsExportStatus = {
  state: 'idle',
  total: 0,
  done: 0,
  created: 0,
  updated: 0,
  unchanged: 0,
  failed: 0,
  soundless: [],
  besideChanged: 0,
  error: null,
  errorCode: null,
}
