/*
 * Holds the words shown for processing states, sort orders and sidebar filters. The states must
 * each have a label by type, and the dropdown's options are checked against the keys of the sort
 * labels.
 */
import type { ProcessingState } from './types.ts'

/**
 * Two states share 'Transcribing', so a label can't be turned back into its state.
 */
export const PROCESSING_STATE_LABELS: Readonly<Record<ProcessingState, string>> = {
  not_processed: 'Not processed',
  transcribing: 'Transcribing',
  analyzing: 'Transcribing',
  ready: 'Ready',
  transcript_unavailable: 'Transcript unavailable',
  audio_missing: 'Audio missing',
  failed: 'Processing failed',
}

export const SORT_LABELS = {
  newest: 'Newest first',
  oldest: 'Oldest first',
  title: 'Title (A–Z)',
  title_desc: 'Title (Z–A)',
  duration: 'Duration',
  category: 'Category',
  status: 'Status',
  status_desc: 'Status (reverse)',
  unreviewed_first: 'Unreviewed first',
} as const

/** The others belong to the headers of a list's columns. */
export const DROPDOWN_SORT_OPTIONS = [
  'newest',
  'oldest',
  'title',
  'duration',
  'category',
  'unreviewed_first',
] as const satisfies (keyof typeof SORT_LABELS)[]

/**
 * Key and label may differ: `trash` reads 'Archived'.
 */
export const SIDEBAR_FILTER_LABELS = {
  all: 'All Recordings',
  unreviewed: 'Unreviewed',
  lyrics: 'Lyrics',
  song_sketches: 'Song Sketches',
  guitar_riffs: 'Guitar Riffs',
  spoken_ideas: 'Spoken Ideas',
  instrumental: 'Instrumental',
  uncategorized: 'Uncategorized',
  trash: 'Archived',
} as const
