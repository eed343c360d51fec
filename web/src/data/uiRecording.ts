/*
 * Turns a record from the server into the one the window works with. toUiRecording works out the
 * category and the classification first, because the classification also supplies the content
 * style, and then spreads in the title, the processing state and the words, each read by a helper
 * from the same record. An analysis gives its findings, and a transcript its current words, only
 * while its status is 'ready'.
 */
import type { ApiAnalysis, ApiRecording } from '#shared/apiRecording.ts'
import { UNCATEGORIZED } from '#shared/categories.ts'
import { CONTENT_STYLES, type ContentStyle } from '#shared/contentStyles.ts'
import { placeholderWaveform } from './placeholderWaveform.ts'
import { displayTitle } from './titleFields.ts'
import { apiSegmentsToUi } from './transcriptEdit.ts'
import {
  CATEGORIES,
  type Category,
  type ProcessingState,
  type RecordingClassification,
  type UiRecording,
} from './types.ts'

/**
 * The match is exact, case included, so null or an unknown name ends as uncategorized.
 */
export const normalizeCategory = (value: unknown): Category =>
  CATEGORIES.find((category) => category === value) ?? UNCATEGORIZED

export const normalizeContentStyle = (value: unknown): ContentStyle =>
  CONTENT_STYLES.find((style) => style === value) ?? 'Unknown'

/**
 * Number.isFinite converts nothing: undefined, NaN and numeric strings give null, while 0 stays,
 * as a trim at the very start must.
 */
const finiteOrNull = (value: number | null) => (Number.isFinite(value) ? value : null)

export const failedDescription = (error: string | null | undefined) =>
  `Analysis failed: ${error || 'unknown error'}`

/**
 * The category in the result is always the uncategorized one; toUiRecording puts the record's own
 * over it.
 */
export function classificationFromAnalysis(analysis: ApiAnalysis | null): RecordingClassification {
  const unclassified = {
    category: UNCATEGORIZED,
    contentStyle: 'Unknown',
    suggestedRole: 'Unknown',
    confidence: 0,
    categorySource: 'machine',
    contentStyleSource: 'machine',
    roleSource: 'machine',
    contentDescription: 'Imported from Mac Voice Memos store — not yet classified',
  } as const
  if (analysis?.status === 'failed') {
    return { ...unclassified, contentDescription: failedDescription(analysis.error) }
  }
  // This takes in a missing analysis as well as any status other than 'ready' and 'failed'.
  if (analysis?.status !== 'ready') return unclassified
  const contentStyle = normalizeContentStyle(analysis.contentStyle)
  // Only this branch sets components, as a list that may be empty. An empty description counts as
  // none and takes the built line.
  return {
    ...unclassified,
    contentStyle,
    confidence: analysis.confidence,
    components: analysis.components ?? [],
    contentDescription: analysis.description || `Detected content style: ${contentStyle}`,
  }
}

/** Words typed without a recording have no audio either, so they count as missing theirs. */
export function processingStateOf({
  audioAvailable,
  analysis,
  transcript,
}: Pick<ApiRecording, 'audioAvailable' | 'analysis' | 'transcript'>): ProcessingState {
  // The order of these checks decides, as several can hold at once: a recording without audio is
  // 'audio_missing' even if its analysis failed and its words are ready.
  if (!audioAvailable) return 'audio_missing'
  if (analysis?.status === 'failed') return 'failed'
  const hasWords = transcript?.status === 'ready' && transcript.segments.length > 0
  return analysis?.status === 'ready' || hasWords ? 'ready' : 'not_processed'
}

/**
 * Two views of one transcript: `ready` is null unless the status is 'ready' and feeds the current
 * words and the meta, while `stored` still gives the originals and the edited flag after a
 * failure.
 */
export function wordsOf(stored: ApiRecording['transcript']) {
  const ready = stored?.status === 'ready' ? stored : null
  const areUsers = stored?.userEdited ?? false
  // No segments gives null and not an empty list, so a reader has one case for "no words".
  const transcript = ready?.segments.length ? apiSegmentsToUi(ready.segments, { areUsers }) : null
  // The originals are converted without areUsers, so part names in them are rewritten even when
  // the user's own text is left alone. Without originals, both fields hold the same list.
  return {
    transcript,
    originalTranscript: stored?.originalSegments?.length
      ? apiSegmentsToUi(stored.originalSegments)
      : transcript,
    transcriptUserEdited: areUsers,
    transcriptMeta: ready && {
      sampleStartSeconds: ready.sampleStartSeconds,
      sampleSeconds: ready.sampleSeconds,
      isPartial: ready.isPartial,
      speechKind: ready.speechKind ?? null,
    },
    transcribedAt: ready?.transcribedAt ?? null,
  }
}

/**
 * The window's record of what the server tells. A page that stays open over an update meets another version's records,
 * so what is missing or odd takes its default.
 */
export function toUiRecording(recording: ApiRecording): UiRecording {
  const { id, analysis } = recording
  const category = normalizeCategory(recording.category)
  const classification = classificationFromAnalysis(analysis)
  // Later keys win here: inside the classification, the record's category and its source must
  // follow the spread, or the defaults would replace them. A record without recordedAt gets the
  // time of this call, so converting it again gives another value. wordsOnly and madeOn are left
  // out altogether when unset, and trackKey then falls back to the id.
  return {
    id,
    ...displayTitle(recording),
    recordedAt: recording.recordedAt ?? new Date().toISOString(),
    modifiedAt: recording.modifiedAt ?? null,
    durationSeconds: Math.max(0, recording.durationSeconds ?? 0),
    fileSizeBytes: recording.fileSizeBytes ?? null,
    category,
    contentStyle: classification.contentStyle,
    tags: Array.isArray(recording.tags) ? recording.tags : [],
    reviewed: Boolean(recording.reviewed),
    rating: Number.isInteger(recording.rating) ? recording.rating : null,
    note: typeof recording.note === 'string' ? recording.note : '',
    trimStartSeconds: finiteOrNull(recording.trimStartSeconds),
    trimEndSeconds: finiteOrNull(recording.trimEndSeconds),
    trashed: Boolean(recording.deleted),
    processingState: processingStateOf(recording),
    ...wordsOf(recording.transcript),
    backgroundVoice: analysis?.backgroundVoice ?? false,
    analyzedAt: analysis?.status === 'ready' ? analysis.analyzedAt : null,
    classification: {
      ...classification,
      category,
      categorySource: recording.categorySource === 'user' ? 'user' : 'machine',
    },
    waveform: placeholderWaveform(id),
    audioMissing: !recording.audioAvailable,
    ...(recording.wordsOnly && { wordsOnly: true }),
    ...(recording.madeOn && { madeOn: recording.madeOn }),
    sourceDeviceId: recording.sourceDeviceId ?? null,
    snippetOf: recording.snippetOf ?? null,
    snippets: recording.snippets ?? null,
    takeOf: recording.takeOf ?? null,
    familyTakesUsed: recording.familyTakesUsed ?? 1,
  }
}
