import { CLEARED_TRANSCRIPT_BACKEND, isPublishableTranscript, transcriptSetOp } from '../shared/opBuilders.ts'
import { isPhoneId } from '../shared/sourceIds.ts'
import type { OutboxOp } from '../shared/syncOp.ts'
import type { TimedWord, TranscriptRow, TranscriptSegment } from '../shared/transcript.ts'
import type { ReadableIndex, WritableIndex } from './access.ts'
import { recordsByIds } from './byIds.ts'
import { jsonList } from './json.ts'
import { enqueueOutboxOps, enqueueWords } from './outbox.ts'
import { selectList, upsertSql } from './recordSql.ts'

/** The back end of words that the user wrote from nothing, and of the same words once a new transcript may replace them. */
export const USER_TRANSCRIPT_BACKEND = 'user'
export const RELEASED_TRANSCRIPT_BACKEND = 'user-kept'
export const USER_TRANSCRIPT_MODEL = 'manual'
/** Of the empty words with which the user cleared others on another device. */
export const CLEARED_ELSEWHERE_MODEL = 'elsewhere'

/** A transcript as its table holds it. */
type StoredTranscript = Omit<
  TranscriptRow,
  'segments' | 'originalSegments' | 'words' | 'isPartial' | 'userEdited' | 'vocalsSeparated'
> & {
  segmentsJson: string
  originalSegmentsJson: string | null
  wordsJson: string | null
  isPartial: number
  userEdited: number | null
  vocalsSeparated: number | null
}

/** What the window shows of a transcript. The rest, the word timings above all, outweighs it in a whole library. */
const SHOWN_COLUMNS = {
  sourceId: 'source_id',
  text: 'text',
  segmentsJson: 'segments_json',
  originalSegmentsJson: 'original_segments_json',
  sampleStartSeconds: 'sample_start_seconds',
  sampleSeconds: 'sample_seconds',
  isPartial: 'is_partial',
  userEdited: 'user_edited',
  speechKind: 'speech_kind',
  transcribedAt: 'transcribed_at',
  status: 'status',
  error: 'error',
} as const satisfies Partial<Record<keyof StoredTranscript, string>>

const COLUMNS = {
  ...SHOWN_COLUMNS,
  originalText: 'original_text',
  vocalsSeparated: 'vocals_separated',
  transcribeBackend: 'transcribe_backend',
  transcribeModel: 'transcribe_model',
  wordsJson: 'words_json',
} as const satisfies Record<keyof StoredTranscript, string>

function shownTranscriptOf({
  segmentsJson,
  originalSegmentsJson,
  ...row
}: Pick<StoredTranscript, keyof typeof SHOWN_COLUMNS>) {
  const segments = jsonList(segmentsJson) as TranscriptSegment[]
  let originalSegments: TranscriptSegment[] | null = null
  // Most were never edited, and reading the same lines twice would double what a whole library costs.
  if (originalSegmentsJson === segmentsJson) originalSegments = segments
  else if (originalSegmentsJson) originalSegments = jsonList(originalSegmentsJson) as TranscriptSegment[]
  return {
    ...row,
    segments,
    originalSegments,
    isPartial: row.isPartial === 1,
    userEdited: row.userEdited === 1,
  }
}

function transcriptOf(row: StoredTranscript): TranscriptRow {
  const { originalText, vocalsSeparated, transcribeBackend, transcribeModel, wordsJson, ...shown } = row
  const words = jsonList(wordsJson) as TimedWord[]
  return {
    ...shownTranscriptOf(shown),
    originalText,
    vocalsSeparated: vocalsSeparated === 1,
    transcribeBackend,
    transcribeModel,
    words: words.length ? words : null,
  }
}

export const getShownTranscriptsByIds = (
  index: ReadableIndex,
  sourceIds: readonly string[],
  { withCleared = false } = {},
) =>
  recordsByIds(
    index,
    `SELECT ${selectList(SHOWN_COLUMNS)} FROM transcripts
     WHERE source_id IN ($ids) ${withCleared ? '' : `AND transcribe_backend <> '${CLEARED_TRANSCRIPT_BACKEND}'`}`,
    sourceIds,
    shownTranscriptOf,
  )

/** The transcripts of these recordings, with the empty ones of those whose words the user has cleared. */
export const getTranscriptsByIds = (index: ReadableIndex, sourceIds: readonly string[]) =>
  recordsByIds(
    index,
    `SELECT ${selectList(COLUMNS)} FROM transcripts WHERE source_id IN ($ids)`,
    sourceIds,
    transcriptOf,
  )

export function getTranscript(index: ReadableIndex, sourceId: string) {
  const row = getTranscriptsByIds(index, [sourceId]).get(sourceId)
  return row && row.transcribeBackend !== CLEARED_TRANSCRIPT_BACKEND ? row : null
}

const clearedModelOf = (index: ReadableIndex, sourceId: string) =>
  index
    .prepare<[string, string], string>(
      'SELECT transcribe_model FROM transcripts WHERE source_id = ? AND transcribe_backend = ?',
    )
    .pluck()
    .get(sourceId, CLEARED_TRANSCRIPT_BACKEND)

/** The user has cleared the recording's words, here or on another device. */
export const areWordsCleared = (index: ReadableIndex, sourceId: string) =>
  clearedModelOf(index, sourceId) !== undefined

/** The words were cleared on another device. This Mac writes the recording down again only when asked to. */
export const areWordsClearedElsewhere = (index: ReadableIndex, sourceId: string) =>
  clearedModelOf(index, sourceId) === CLEARED_ELSEWHERE_MODEL

/** The words that a whole library is grouped by. */
export function listReadyTranscriptsForGrouping(index: ReadableIndex) {
  const rows = index.prepare<[], Pick<StoredTranscript, 'sourceId' | 'text' | 'speechKind' | 'segmentsJson'>>(
    `SELECT source_id AS sourceId, text, speech_kind AS speechKind, segments_json AS segmentsJson
     FROM transcripts WHERE status = 'ready'`,
  )
  const transcripts = new Map<string, Pick<TranscriptRow, 'text' | 'speechKind' | 'segments'>>()
  for (const { sourceId, segmentsJson, ...row } of rows.iterate()) {
    transcripts.set(sourceId, { ...row, segments: jsonList(segmentsJson) as TranscriptSegment[] })
  }
  return transcripts
}

export interface DoubtedWords
  extends Pick<TranscriptRow, 'sourceId' | 'text' | 'speechKind' | 'sampleSeconds'> {
  /** Of the analysis, where there is one. */
  contentStyle: string | null
  evidenceJson: string | null
}

/** What a machine heard and didn't trust. */
export const listDoubtedWords = (index: ReadableIndex) =>
  index
    .prepare<[], DoubtedWords>(
      `SELECT source_id AS sourceId, text, speech_kind AS speechKind, sample_seconds AS sampleSeconds,
              content_style AS contentStyle, evidence_json AS evidenceJson
         FROM transcripts LEFT JOIN analysis USING (source_id)
        WHERE transcripts.status = 'ready' AND user_edited IS NOT 1
          AND speech_kind IN ('hallucinated', 'background')`,
    )
    .all()

/** The row becomes exactly this one. Whether it may is for the callers to know. */
export function storeTranscript(index: WritableIndex, row: TranscriptRow) {
  const { segments, originalSegments, words, ...columns } = row
  index.prepare(upsertSql('transcripts', COLUMNS)).run({
    ...columns,
    segmentsJson: JSON.stringify(segments),
    originalSegmentsJson: originalSegments && JSON.stringify(originalSegments),
    wordsJson: words && JSON.stringify(words),
    isPartial: Number(row.isPartial),
    userEdited: Number(row.userEdited),
    vocalsSeparated: Number(row.vocalsSeparated),
  })
}

export const textOf = (segments: readonly TranscriptSegment[]) => segments.map(({ text }) => text).join('\n')

/** The user wrote or edited these words. */
export const hasUserWords = (row: TranscriptRow | null) => row?.status === 'ready' && row.userEdited

/** The user wrote these words where there were none: no machine replaces them, whoever asks. */
export const isUserWrittenTranscript = (row: TranscriptRow | null) =>
  hasUserWords(row) && row?.transcribeBackend === USER_TRANSCRIPT_BACKEND

/**
 * Tells the phone the words of a recording that this Mac owns, after the ops that have to come before them. Those go also
 * where the words themselves don't travel.
 */
export function publishTranscript(
  index: WritableIndex,
  row: TranscriptRow,
  before: readonly OutboxOp[] = [],
) {
  if (isPhoneId(row.sourceId)) return
  enqueueOutboxOps(index, before)
  if (isPublishableTranscript(row)) enqueueWords(index, transcriptSetOp(row.sourceId, row))
}
