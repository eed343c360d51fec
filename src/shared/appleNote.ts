import type { TextMark } from './transcript.ts'

/** Does a note hold lyrics? */
export type LyricVerdict = 'lyrics' | 'maybe' | 'not'

/** What the language model made of a note that the detector was unsure of. A poem counts as lyrics. */
export type LyricModelVerdict = 'lyrics' | 'poem' | 'not'

/** The user's own word on that. */
export type LyricOverride = 'lyrics' | 'not'

/** How the user sorted a note; null everywhere means unsorted. */
export type NoteTriage = 'keep' | 'hold' | 'trash'

export type NoteLinkTargetKind = 'recording' | 'group'

/** The styles of a note's text, line by line; null for a line without any. */
export type NoteMarks = (TextMark[] | null)[]

export interface NoteChords {
  /** What stands over each line of the text, if anything. */
  lines: (string | null)[]
  marks: NoteMarks | null
}

export interface ApiNoteLink {
  targetKind: NoteLinkTargetKind
  targetId: string
  /** Suggested by the app, or made by the user. */
  origin: 'auto' | 'user'
  /** How well a suggestion matched, 0 to 1. */
  score: number | null
}

/** A note as the window gets it: the user's own as Apple Notes has it, or the working version they edit here. */
export interface ApiAppleNote {
  id: string
  title: string | null
  /** The title is its first line. */
  bodyText: string
  /** Line by line of the text, like the two after it. */
  bodyMarks: NoteMarks | null
  bodyChords: NoteChords['lines'] | null
  bodyChordMarks: NoteMarks | null
  /** "<account> / <folder>" */
  folder: string
  /** A working version is as old as the note it was made from. */
  createdAt: string | null
  modifiedAt: string | null
  syncedAt: string
  /** The beginning of the text, on one line. */
  snippet: string
  lyricVerdict: LyricVerdict | null
  lyricScore: number | null
  lyricOverride: LyricOverride | null
  lyricModelVerdict: LyricModelVerdict | null
  /** The verdict that counts. */
  lyrics: LyricVerdict | null
  triage: NoteTriage | null
  /** The note that a working version was made from; without a title when it has left Apple Notes. */
  derivedFrom: { id: string; title: string | null } | null
  machineTitle: string | null
  titleUserEdited: boolean
  links: ApiNoteLink[]
}

export interface AppleNotesSyncResult {
  ok: boolean
  /** Null for every folder. */
  folder: string | null
  notesSeen: number
  notesUpserted: number
  notesDeleted: number
  attachmentsSaved: number
  /** How many notes the language model is asked about, once the sync is done. */
  lyricJudgeQueued?: number
  skipped: boolean
  reason?: 'sync_disabled' | 'notes_closed'
  error?: string
}
