/*
 * Reduces a recording in the Mac's index to plain values that can be compared with another
 * device's by equality alone. `onMac` gathers them and passes the tags through `travellingTags`,
 * while `asShown` lets a deleted recording count as equal whatever else is known of it.
 */
import type { ReadableIndex } from '../src/database/access.ts'
import { DEFAULT_RECORDING_LABELS, getRecordingLabelsByIds } from '../src/database/labels.ts'
import { getRecordingState } from '../src/database/recordingState.ts'
import { getTitleSuggestion } from '../src/database/titleSuggestions.ts'
import { getTranscript } from '../src/database/transcripts.ts'
import { isCategoryTag, isMinedTag } from '../src/shared/tags.ts'

/** What all devices must agree on of a recording. */
export interface Agreed {
  state: string
  title: string | null
  words: string | null
  tags: string[]
  note: string
  reviewed: boolean
}

/** Nobody sees the rest of a deleted recording. */
export const asShown = (id: string, shown: Agreed) =>
  [id, shown.state === 'deleted' ? 'deleted' : shown] as const

/**
 * Neither case nor order counts: `Live, demo` and `demo, live` both give `demo, live`. The filter
 * makes a new list, so sorting leaves the caller's as it was.
 */
export const travellingTags = (tags: readonly string[]) =>
  tags
    .filter((tag) => !isCategoryTag(tag) && !isMinedTag(tag))
    .map((tag) => tag.toLowerCase())
    .sort()

export function onMac(index: ReadableIndex, id: string): Agreed {
  const labels = getRecordingLabelsByIds(index, [id]).get(id) ?? DEFAULT_RECORDING_LABELS
  return {
    state: getRecordingState(index, id),
    title: getTitleSuggestion(index, id)?.suggestedTitle ?? null,
    words: getTranscript(index, id)?.text ?? null,
    tags: travellingTags(labels.tags),
    note: labels.note,
    reviewed: labels.reviewed,
  }
}
