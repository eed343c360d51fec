import type { TextMark } from './transcript.ts'

/** Does a note hold lyrics? */
export type LyricVerdict = 'lyrics' | 'maybe' | 'not'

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
