import { alignEdited } from '#shared/alignLines.ts'
import { hasMachineTimes } from '#shared/machineTimes.ts'
import { editorSeed, segmentLines } from '../../../data/transcriptEdit.ts'
import type { UiRecording } from '../../../data/types.ts'

/**
 * When each shown line is sung. Only the machine knows: a segment lasts until the next one, and its lines share that
 * time by their length, which is close enough to read along.
 */

/** In seconds from the start of the recording; the end is the next line's. */
export interface LineSpan {
  start: number
  end: number
}

type Segments = NonNullable<UiRecording['transcript']>

/** How long the last segment lasts where the length of the recording isn't known. */
const LAST_SEGMENT_SECONDS = 30

function shareOut({ start, end }: LineSpan, lines: readonly string[]) {
  const weights = lines.map((line) => Math.max(1, line.trim().length))
  const whole = weights.reduce((sum, weight) => sum + weight, 0)
  let passed = 0
  let at = start
  return weights.map((weight): LineSpan => {
    passed += weight
    const from = at
    at = passed === whole ? end : start + ((end - start) * passed) / whole
    return { start: from, end: at }
  })
}

/** One span for each line that the segments show as. */
export const segmentLineSpans = (segments: Segments, lyrics: boolean, endSeconds: number) =>
  segments.flatMap((segment, index) => {
    const { t: start } = segment
    const last = endSeconds > start ? endSeconds : start + LAST_SEGMENT_SECONDS
    const end = Math.max(start, segments[index + 1]?.t ?? last)
    return shareOut({ start, end }, segmentLines(segment, lyrics))
  })

type Timed = Pick<
  UiRecording,
  'transcript' | 'originalTranscript' | 'transcriptUserEdited' | 'durationSeconds'
>

/** When each shown line of a recording is sung; null for one that nobody knows of. */
export function lineSpans(
  { transcript, originalTranscript, transcriptUserEdited, durationSeconds }: Timed,
  lyrics: boolean,
): (LineSpan | null)[] {
  if (!transcript?.length) return []
  const shown = editorSeed(transcript, lyrics && !transcriptUserEdited).lines
  const heard = transcriptUserEdited ? originalTranscript : transcript
  // Words that the user wrote from nothing are their own original.
  const isTyped = transcriptUserEdited && originalTranscript === transcript
  if (!heard || isTyped || !hasMachineTimes(heard)) return shown.map(() => null)
  const spans = segmentLineSpans(heard, lyrics, durationSeconds)
  if (!transcriptUserEdited) return spans
  // An edit keeps the old times by position, so its lines are looked for among those that were heard.
  const written = shown.filter((line) => line.trim())
  const partners = alignEdited(written, editorSeed(heard, lyrics).lines).values()
  return shown.map((line) => (line.trim() && spans[partners.next().value ?? -1]) || null)
}

/** The line that's sung at that time, or -1. */
export const activeLineIndex = (spans: readonly (LineSpan | null)[], seconds: number) =>
  spans.findIndex((span) => span && span.start <= seconds && seconds < span.end)
