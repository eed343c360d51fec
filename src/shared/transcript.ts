/** A style over part of one line, in UTF-16 offsets. Chord lines are bold unless marked `regular`. */
export interface TextMark {
  start: number
  end: number
  style: 'bold' | 'italic' | 'underline' | 'regular'
}

/** One line of words; `t` counts seconds from the start of the recording. */
export interface TranscriptSegment {
  t: number
  text: string
  marks?: TextMark[]
  chords?: string
  chordMarks?: TextMark[]
}

/** What the words are. A transcript is trusted unless it's one of the first three. */
export type SpeechKind = 'empty' | 'hallucinated' | 'background' | 'lyrics' | 'speech'

export interface TimedWord {
  text: string
  start: number
  end: number
}

export interface TranscriptRow {
  sourceId: string
  text: string
  segments: readonly TranscriptSegment[]
  /** The machine's words before the user's edits; empty for words the user wrote from nothing. */
  originalText: string | null
  originalSegments: readonly TranscriptSegment[] | null
  sampleStartSeconds: number
  sampleSeconds: number
  /** Only a window of the recording was transcribed. */
  isPartial: boolean
  userEdited: boolean
  speechKind: SpeechKind | null
  /** Transcribed from a separated vocal. */
  vocalsSeparated: boolean
  transcribeBackend: string
  transcribeModel: string
  transcribedAt: string
  status: 'ready' | 'failed'
  error: string | null
  words: TimedWord[] | null
}
