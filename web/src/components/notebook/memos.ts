import { isHoldTagged, isKeepersTagged } from '#shared/tags.ts'
import type { TextMark } from '#shared/transcript.ts'
import { oncePerRecord } from '../../data/oncePerRecord.ts'
import { familyKey, newTakeCounts } from '../../data/takeFamilies.ts'
import { editorSeed, isLyricsTranscript } from '../../data/transcriptEdit.ts'
import type { UiRecording } from '../../data/types.ts'
import { dayOf } from './memoDates.ts'

export type MemoStatus = 'unreviewed' | 'keep' | 'maybe' | 'trash'

export interface MemoLine {
  text: string
  marks?: TextMark[]
  /** The chords above it. */
  chords?: string
  chordMarks?: TextMark[]
}

/** One row of the notebook's list. A row that says the same as before is the very same object. */
export interface Memo {
  id: string
  recording: UiRecording
  /** Like "2026-01-05". */
  day: string
  status: MemoStatus
  /** 0 where the row shows none. */
  takeCount: number
  /** The recordings whose words lead the search here: its own, and those of its takes. */
  foundBy: readonly UiRecording[]
}

export const memoLines = oncePerRecord((recording): MemoLine[] => {
  const { transcript, transcriptUserEdited } = recording
  const seed = editorSeed(transcript ?? [], isLyricsTranscript(recording) && !transcriptUserEdited)
  return seed.lines.map((text, index) => {
    const marks = seed.lineMarks[index]
    const chords = seed.chords[index]
    const chordMarks = seed.chordMarks[index]
    return {
      text,
      ...(marks?.length && { marks }),
      ...(chords?.trim() && { chords, ...(chordMarks?.length && { chordMarks }) }),
    }
  })
})

/** What lies in the Archive lies only there, whatever its tags. */
export function memoStatus({ trashed, tags }: Pick<UiRecording, 'trashed' | 'tags'>): MemoStatus {
  if (trashed) return 'trash'
  if (isKeepersTagged(tags)) return 'keep'
  return isHoldTagged(tags) ? 'maybe' : 'unreviewed'
}

export const recordingToMemo = (recording: UiRecording, takeCount = 0, foundBy = [recording]): Memo => ({
  id: recording.id,
  recording,
  day: dayOf(recording),
  status: memoStatus(recording),
  takeCount,
  foundBy,
})

/**
 * How many takes each row speaks for, archived ones not counted. Where the first track of a family is gone from the
 * library, the lowest take speaks for it, itself included.
 */
export function notebookTakeCounts(recordings: readonly UiRecording[]) {
  const counts = newTakeCounts(recordings)
  const listed = new Set(recordings.map(({ id }) => id))
  const heads = new Map<string, { id: string; takeNumber: number }>()
  for (const { id, takeOf, trashed } of recordings) {
    if (!takeOf || trashed || listed.has(takeOf.familyId)) continue
    const { familyId, takeNumber } = takeOf
    const head = heads.get(familyId)
    if (!head || takeNumber < head.takeNumber) heads.set(familyId, { id, takeNumber })
  }
  for (const [familyId, { id }] of heads) {
    counts.set(id, counts.get(familyId) ?? 0)
    counts.delete(familyId)
  }
  return counts
}

let known = { timeZone: '', rows: new WeakMap<UiRecording, Memo>() }

function rowOf(recording: UiRecording, takeCount: number, foundBy: UiRecording[]) {
  const before = known.rows.get(recording)
  const isKnown =
    before?.takeCount === takeCount &&
    before.foundBy.length === foundBy.length &&
    foundBy.every((each, index) => each === before.foundBy[index])
  if (isKnown) return before
  const row = recordingToMemo(recording, takeCount, foundBy)
  known.rows.set(recording, row)
  return row
}

const byNewest = ({ recording: a }: Memo, { recording: b }: Memo) =>
  Number(a.recordedAt < b.recordedAt) - Number(a.recordedAt > b.recordedAt)

/**
 * The notebook's rows, the newest first. Takes stand behind the row of their family's first track and are found by it;
 * archived ones have rows of their own, so that they can be restored. In another time zone they are of other days.
 */
export function recordingsToMemos(recordings: readonly UiRecording[], timeZone = '') {
  if (timeZone !== known.timeZone) known = { timeZone, rows: new WeakMap() }
  const listed = new Set(recordings.map(({ id }) => id))
  const counts = notebookTakeCounts(recordings)
  const liveTakes = new Map<string, UiRecording[]>()
  for (const recording of recordings) {
    const { takeOf, trashed } = recording
    if (!takeOf || trashed) continue
    const family = liveTakes.get(takeOf.familyId)
    if (family) family.push(recording)
    else liveTakes.set(takeOf.familyId, [recording])
  }
  const foundBy = (recording: UiRecording) => {
    const takes = recording.trashed ? undefined : liveTakes.get(familyKey(recording))
    if (!takes) return [recording]
    // A take is one of its family's takes already.
    return recording.takeOf ? takes : [recording, ...takes]
  }
  return recordings
    .filter(({ trashed, takeOf }) => trashed || !takeOf || !listed.has(takeOf.familyId))
    .map((recording) => rowOf(recording, counts.get(recording.id) ?? 0, foundBy(recording)))
    .sort(byNewest)
}
