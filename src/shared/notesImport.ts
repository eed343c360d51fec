import type { LyricVerdict } from './appleNote.ts'

/** The notes that one step imports at most. */
export const IMPORT_STEP = 50

/** A note that could become a words-only track. */
export interface ImportCandidate {
  noteId: string
  title: string
  /** The first two lines that hold words; empty when there are none. */
  firstLine: string
  secondLine: string
  /** "<account> / <folder>" */
  folder: string
  modifiedAt: string | null
  /** The lyric detector's. */
  score: number
  verdict: LyricVerdict
  /** Offered as chosen. */
  ticked: boolean
  /** The track that was made of it was taken back. */
  removedBefore: boolean
}

/** The answer of GET `/api/notes-import/candidates`. */
export interface ImportCandidatesReply {
  candidates: ImportCandidate[]
  /** Without the sync, these are the notes as they were when it last ran. */
  syncOn: boolean
  step: number
}

export interface ImportResult {
  /** Sent with every further step, so that one undo takes the whole import back. */
  batchId: string
  /** The new tracks' ids. */
  imported: string[]
  skipped: { noteId: string; reason: 'not_found' | 'already_imported' | 'limit' | 'no_words' }[]
}

export interface ImportBatchSummary {
  batchId: string
  createdAt: string
  /** The tracks made by all of its steps. */
  count: number
  undoneAt: string | null
  /** Those that no undo has removed or kept yet. */
  live: number
}

export interface ImportBatchChanges {
  /** The tracks that are still as imported. */
  unchanged: string[]
  changed: {
    sourceId: string
    noteId: string
    /** As imported. */
    title: string
    /** What the user did since, in a word or two each. */
    changes: string[]
  }[]
}

/** Among the changes of a track that has become a recording. No undo touches that. */
export const RECORDED_ON = 'recorded on'

/** Among the changes of a track whose words stand nowhere else: nobody could import them again. */
export const LOST_IN_NOTES = ['no longer in Notes', 'changed in Notes'] as const

export interface UndoImportResult {
  removed: string[]
  kept: string[]
}
