/*
 * Turns the merged state of one recording into the rows this Mac's index holds for it. The
 * transcript row comes first, because the title row borrows its text, sample range and backend. A
 * missing value in a register and a missing stamp mean different things here: the transcript row
 * depends on the value, the title and analysis rows on the stamp. Nothing here writes to the
 * index; that is left to the caller.
 */
import { isDeepStrictEqual } from 'node:util'
import { type LWWRegister, type MergedRecording, presentTags } from '../container/mergedRecording.ts'
import type { AnalysisRow } from '../database/analyses.ts'
import { DEFAULT_RECORDING_LABELS, type RecordingLabels } from '../database/labels.ts'
import type { TitleSuggestionRow } from '../shared/displayTitle.ts'
import { linesOf } from '../shared/linesOf.ts'
import { parseSegment } from '../shared/sentSegments.ts'
import type { SpeechKind, TranscriptRow, TranscriptSegment } from '../shared/transcript.ts'

/** What the devices know of a recording, as this Mac's index keeps it. Null for what no device wrote. */
export interface MergedRows {
  /**
   * Null as well when a device did write the transcript register but left no value in it.
   */
  transcript: TranscriptRow | null
  title: TitleSuggestionRow | null
  analysis: AnalysisRow | null
  /**
   * There even if no device wrote a label, with defaults for what doesn't travel.
   */
  labels: RecordingLabels
}

const ANALYZER_VERSION = 'sync'
/** Of words whose device didn't say what wrote them down: only phones ever left that out. */
const PHONE_BACKEND = 'whisperkit'
/**
 * A device sends the kind as plain text. One that isn't in this list is stored as null.
 */
const SPEECH_KINDS: readonly SpeechKind[] = ['empty', 'hallucinated', 'background', 'lyrics', 'speech']

/**
 * Without a stamp this gives the start of 1970. The title and analysis rows are built only after
 * their stamp was checked.
 */
const timeOf = ({ stamp }: LWWRegister<unknown>) => new Date(stamp?.timestampMs ?? 0).toISOString()

/**
 * A phone may send words without saying when each line was heard, or say it of those alone that aren't blank. The lines are what
 * is shown and edited.
 */
export function segmentsOf(text: string, sent: readonly unknown[]): TranscriptSegment[] {
  // Entries that can't be parsed are dropped, and the text comparison below then decides whether
  // the rest still fits.
  const segments = sent.flatMap((segment) => parseSegment(segment) ?? [])
  // Blank lines at the start go, but the indentation of the first written line stays. Blank lines
  // in the middle are kept, since they are part of what is shown.
  const lines = linesOf(text.replace(/^\s*\n/, '').trimEnd())
  const written = lines.filter((line) => line.trim())
  const areOfText = isDeepStrictEqual(
    segments.map((segment) => segment.text),
    written,
  )
  // Segments that don't match the written lines one to one are returned as they came: their times
  // couldn't be assigned to lines reliably. Text without any segments goes on and gets lines at
  // time 0.
  if (!written.length || (segments.length && !areOfText)) return segments
  // Counts the segments used so far. For the lines "a", "" and "b" with segments at 0 and 4
  // seconds, the blank line takes the time of the one before it, so the result is 0, 0 and 4.
  let next = 0
  return lines.map((line) =>
    line.trim() ? (segments[next++] ?? { t: 0, text: line }) : { t: segments[next - 1]?.t ?? 0, text: line },
  )
}

function transcriptRowFor({ sourceId, transcript }: MergedRecording): TranscriptRow | null {
  const words = transcript.value
  if (!words) return null
  const { text, userEdited, originalText, originalSegments } = words
  const segments = segmentsOf(text, words.segments)
  // Null means there is no original, whereas an empty original still counts as one. If its
  // segments weren't sent, its lines get time 0.
  const heard = originalText === null ? null : segmentsOf(originalText, originalSegments ?? [])
  // Words that nobody edited are their own original, so text and segments are stored twice. For
  // edited words the original is what the device sent along, which may be null.
  return {
    sourceId,
    text,
    segments,
    originalText: userEdited ? originalText : text,
    originalSegments: userEdited ? heard : segments,
    sampleStartSeconds: words.sampleStartSeconds,
    sampleSeconds: words.sampleSeconds,
    isPartial: words.isPartial,
    userEdited,
    speechKind: SPEECH_KINDS.find((kind) => kind === words.speechKind) ?? null,
    vocalsSeparated: false,
    transcribeBackend: words.backend || PHONE_BACKEND,
    transcribeModel: words.model,
    transcribedAt: words.transcribedAt ?? timeOf(transcript),
    status: words.status === 'failed' ? 'failed' : 'ready',
    error: words.error,
    words: null,
  }
}

/** Older phones didn't tell which of their rules had found a title. */
function titleProvenance({ titleSource, titleProvider, titleModel }: MergedRecording) {
  // Both must be missing. If a device named just one of them, that one is kept and the other stays
  // null.
  const isUntold = titleProvider.value === null && titleModel.value === null
  return isUntold && titleSource.value === 'local'
    ? { llmProvider: 'local-first-words', llmModel: 'first-words-v1' }
    : { llmProvider: titleProvider.value, llmModel: titleModel.value }
}

function titleRowFor(merged: MergedRecording, words: TranscriptRow | null): TitleSuggestionRow | null {
  const { sourceId, title, titleSource, titleSuggestedAt, originalTitle } = merged
  // The stamp decides, not the value: a title that a device set to null still gets a row.
  if (!title.stamp) return null
  const userEdited = titleSource.value === 'user'
  // For a title the user typed, the row names no transcript and says `user` and `manual`, even if
  // words exist. For a suggested one without words, the sample range is 0 and the phone's backend
  // is assumed.
  return {
    sourceId,
    originalTitle,
    suggestedTitle: title.value,
    transcript: userEdited ? null : (words?.text ?? null),
    sampleStartSeconds: words?.sampleStartSeconds ?? 0,
    sampleSeconds: words?.sampleSeconds ?? 0,
    transcribeBackend: userEdited ? 'user' : (words?.transcribeBackend ?? PHONE_BACKEND),
    transcribeModel: userEdited ? 'manual' : (words?.transcribeModel ?? ''),
    ...titleProvenance(merged),
    latencyMs: 0,
    estimatedCostUsd: 0,
    suggestedAt: titleSuggestedAt.value ?? timeOf(title),
    status: 'ready',
    error: null,
    userEdited,
  }
}

function analysisRowFor(merged: MergedRecording): AnalysisRow | null {
  const { sourceId, contentStyle, suggestedCategory, analysisConfidence, analyzedAt } = merged
  // A stamped style without a value still makes a row, with `Unknown` and a confidence of 0 unless
  // one was sent.
  if (!contentStyle.stamp) return null
  return {
    sourceId,
    contentStyle: contentStyle.value ?? 'Unknown',
    confidence: analysisConfidence.value ?? 0,
    evidenceJson: '{}',
    description: null,
    analyzerVersion: ANALYZER_VERSION,
    analyzedAt: analyzedAt.value ?? timeOf(contentStyle),
    status: 'ready',
    error: null,
    suggestedCategory: suggestedCategory.value,
  }
}

/** Trims stay on the device that set them. */
const labelsFor = (merged: MergedRecording): RecordingLabels => ({
  ...DEFAULT_RECORDING_LABELS,
  category: merged.userCategory.value,
  tags: presentTags(merged),
  reviewed: merged.reviewed.value,
  rating: merged.rating.value,
  note: merged.note.value,
})

export function mergedToRows(merged: MergedRecording): MergedRows {
  // Must come before the title, which is given this row and has to cope with null.
  const transcript = transcriptRowFor(merged)
  return {
    transcript,
    title: titleRowFor(merged, transcript),
    analysis: analysisRowFor(merged),
    labels: labelsFor(merged),
  }
}
