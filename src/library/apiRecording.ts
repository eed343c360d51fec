/*
 * Merges a source's memo record with the rows the library index holds for it into one flat object.
 * toApiRecording uses the analysis and title rows twice: to settle the category and title, and
 * again through the row mappers, which copy named fields so that the rest of a row stays behind.
 * The origins of clips and takes depend on a second recording, so separate functions work them out
 * and the results come in through `known`. Nothing here keeps state, and absent parts become null
 * or a default.
 */
import { posix } from 'node:path'
import type { AnalysisRow } from '../database/analyses.ts'
import { jsonObject } from '../database/json.ts'
import { DEFAULT_RECORDING_LABELS, type RecordingLabels } from '../database/labels.ts'
import type { SnippetRow } from '../database/snippets.ts'
import type { TakeRow } from '../database/takes.ts'
import type {
  AcousticComponent,
  ApiAnalysis,
  ApiRecording,
  ApiTitleSuggestion,
  ApiTranscript,
  SnippetOrigin,
  SnippetRange,
  TakeOrigin,
} from '../shared/apiRecording.ts'
import { resolveEffectiveCategory } from '../shared/categories.ts'
import { displayTitleFor, resolveSuggestedTitle, type TitleSuggestionRow } from '../shared/displayTitle.ts'
import { isWordsOnlyId } from '../shared/sourceIds.ts'
import { voiceMemosName } from '../voice-memos/memoNames.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'

/**
 * Rows may be missing as null or as undefined; both are treated alike here.
 */
type Maybe<T> = T | null | undefined

/** What the library index knows of a recording, each part of it as far as there is one. */
interface KnownOfRecording {
  analysis?: Maybe<AnalysisRow>
  /**
   * Reaches the result twice: as the title to show, if it is usable, and as the row itself with
   * its status and error.
   */
  title?: Maybe<TitleSuggestionRow>
  transcript?: Maybe<ApiTranscript>
  /**
   * Without labels the defaults are taken as a whole; a given set isn't filled up field by field.
   */
  labels?: Maybe<RecordingLabels>
  /** It's in the Archive, or for the sync's own comparison not active at all. */
  deleted?: boolean
  modifiedAt?: Maybe<string>
  snippetOf?: Maybe<SnippetOrigin>
  /**
   * Null in the result means nothing was given, which stays distinct from an empty list.
   */
  snippets?: Maybe<readonly SnippetRange[]>
  takeOf?: Maybe<TakeOrigin>
  /**
   * Null or undefined becomes 1, but a 0 would be kept.
   */
  familyTakesUsed?: Maybe<number>
}

/** The one record of a recording that the window gets and that devices compare: titles and categories are settled here. */
export function toApiRecording(record: VoiceMemoRecord, known: KnownOfRecording = {}): ApiRecording {
  const { sourceId } = record
  const { analysis, title, transcript } = known
  // The user's category is split off because it is weighed against the analysis below, and the
  // result may differ from what the labels hold.
  const { category: userCategory, ...labels } = known.labels ?? DEFAULT_RECORDING_LABELS
  // wordsOnly and madeOn are spread in, so their keys are missing altogether when they don't
  // apply. audioUrl is filled in even without audio, so audioAvailable is the field to ask.
  // Encoding the id keeps it to one path segment: 'composite:1f' becomes 'composite%3A1f'.
  return {
    id: sourceId,
    originalTitle: record.title,
    voiceMemosName: voiceMemosName(record),
    title: displayTitleFor(record, title),
    suggestedTitle: resolveSuggestedTitle(title),
    recordedAt: record.recordedAt,
    modifiedAt: known.modifiedAt ?? null,
    durationSeconds: record.durationSeconds,
    audioAvailable: Boolean(record.resolvedBackupPath),
    ...(isWordsOnlyId(sourceId) && { wordsOnly: true }),
    ...(typeof record.rawMetadata.madeOn === 'string' && { madeOn: record.rawMetadata.madeOn }),
    fileExtension: fileExtension(record.originalRelativePath),
    fileSizeBytes: record.fileSizeBytes,
    audioUrl: `/api/recordings/${encodeURIComponent(sourceId)}/audio`,
    deleted: known.deleted ?? false,
    ...resolveEffectiveCategory({
      userCategory,
      suggestedCategory: analysis?.suggestedCategory,
      // A failed analysis heard nothing, but a category that was found before still holds.
      contentStyle: analysis?.status === 'ready' ? analysis.contentStyle : null,
    }),
    tags: labels.tags,
    reviewed: labels.reviewed,
    rating: labels.rating,
    note: labels.note,
    trimStartSeconds: labels.trimStartSeconds,
    trimEndSeconds: labels.trimEndSeconds,
    analysis: analysisFromRow(analysis),
    titleSuggestion: titleSuggestionFromRow(title),
    transcript: transcriptFromRow(transcript),
    sourceDeviceId: record.deviceId,
    snippetOf: known.snippetOf ?? null,
    snippets: known.snippets ?? null,
    takeOf: known.takeOf ?? null,
    familyTakesUsed: known.familyTakesUsed ?? 1,
  }
}

/**
 * 'Ideas/Harbour.M4A' gives '.M4A', then 'M4A', then 'm4a'. A null path or a name without an
 * extension ends as an empty string, which `||` turns into null.
 */
const fileExtension = (path: string | null) =>
  posix
    .extname(path ?? '')
    .slice(1)
    .toLowerCase() || null

export function analysisFromRow(row: Maybe<AnalysisRow>): ApiAnalysis | null {
  if (!row) return null
  // The evidence is parsed apart from the columns, so damaged JSON costs only the components and
  // the background voice.
  const evidence = jsonObject(row.evidenceJson)
  // Components that aren't an array become an empty list, so readers can always loop over them.
  // Status and error are passed on, so a failed analysis still arrives as an object and not as
  // null.
  return {
    contentStyle: row.contentStyle,
    confidence: row.confidence,
    description: row.description,
    components: Array.isArray(evidence?.components) ? (evidence.components as AcousticComponent[]) : [],
    backgroundVoice: Boolean(evidence?.backgroundVoice),
    analyzedAt: row.analyzedAt,
    status: row.status,
    error: row.error,
    suggestedCategory: row.suggestedCategory,
  }
}

/**
 * Passes the suggested title as stored, even when it failed or is blank, unlike the record's
 * top-level suggestedTitle. The row's backend, model, latency and cost are left behind.
 */
export const titleSuggestionFromRow = (row: Maybe<TitleSuggestionRow>): ApiTitleSuggestion | null =>
  row
    ? {
        suggestedTitle: row.suggestedTitle,
        transcript: row.transcript,
        sampleStartSeconds: row.sampleStartSeconds,
        sampleSeconds: row.sampleSeconds,
        suggestedAt: row.suggestedAt,
        status: row.status,
        error: row.error,
        userEdited: row.userEdited,
      }
    : null

/** Leaves out whatever else the row holds. */
export const transcriptFromRow = (row: Maybe<ApiTranscript>): ApiTranscript | null =>
  row
    ? {
        segments: row.segments,
        text: row.text,
        originalSegments: row.originalSegments,
        sampleStartSeconds: row.sampleStartSeconds,
        sampleSeconds: row.sampleSeconds,
        isPartial: row.isPartial,
        userEdited: row.userEdited,
        speechKind: row.speechKind,
        transcribedAt: row.transcribedAt,
        status: row.status,
        error: row.error,
      }
    : null

/** `firstTrack` is there while the family's first track is listed; `currentTitle` is the take's own stored one. */
export const takeOriginFrom = (
  take: TakeRow,
  firstTrack: Maybe<{ title: string | null }>,
  currentTitle: string | null,
): TakeOrigin => ({
  familyId: take.familySourceId,
  familyTitle: firstTrack?.title ?? take.familyTitle,
  takeNumber: take.takeNumber,
  familyPresent: Boolean(firstTrack),
  familyNamed: take.familyName === null || currentTitle === null || currentTitle === take.familyName,
})

/** A clip goes on showing the date of a parent that is gone. */
export const snippetOriginFrom = (
  snippet: SnippetRow,
  parent: Maybe<{ recordedAt: string | null }>,
): SnippetOrigin => ({
  parentId: snippet.parentSourceId,
  parentTitle: snippet.parentTitle,
  startSeconds: snippet.startSeconds,
  endSeconds: snippet.endSeconds,
  createdAt: snippet.createdAt,
  parentRecordedAt: parent?.recordedAt ?? snippet.parentRecordedAt,
  parentPresent: Boolean(parent),
})

/**
 * Keeps the order of the rows, and the clip's sourceId becomes the id of its range.
 */
export const snippetRangesFrom = (snippets: readonly SnippetRow[]): SnippetRange[] =>
  snippets.map(({ sourceId: id, startSeconds, endSeconds }) => ({ id, startSeconds, endSeconds }))
