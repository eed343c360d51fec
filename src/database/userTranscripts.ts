import { isDeepStrictEqual } from 'node:util'
import { CLEARED_TRANSCRIPT_BACKEND, transcriptRevertOp } from '../shared/opBuilders.ts'
import { isPhoneId } from '../shared/sourceIds.ts'
import type { SpeechKind, TranscriptRow, TranscriptSegment } from '../shared/transcript.ts'
import type { ReadableIndex, WritableIndex } from './access.ts'
import { dropOpsAfter, dropOutboxOps, enqueueOutboxOps } from './outbox.ts'
import { withTransaction } from './transaction.ts'
import {
  getTranscript,
  getTranscriptsByIds,
  isUserWrittenTranscript,
  publishTranscript,
  RELEASED_TRANSCRIPT_BACKEND,
  storeTranscript,
  textOf,
  USER_TRANSCRIPT_BACKEND,
  USER_TRANSCRIPT_MODEL,
} from './transcripts.ts'
import { getTypedWords, setTypedWords } from './typedWords.ts'

function storeAndReadBack(index: WritableIndex, row: TranscriptRow, action: 'create' | 'update' | 'reset') {
  storeTranscript(index, row)
  const stored = getTranscript(index, row.sourceId)
  if (!stored) throw new Error(`Failed to ${action} transcript`)
  return stored
}

const writtenFromNothing = (
  sourceId: string,
  segments: readonly TranscriptSegment[],
  transcribeBackend: string,
): TranscriptRow => ({
  sourceId,
  text: textOf(segments),
  segments,
  originalText: '',
  originalSegments: [],
  sampleStartSeconds: 0,
  sampleSeconds: 0,
  isPartial: false,
  userEdited: true,
  speechKind: null,
  vocalsSeparated: false,
  transcribeBackend,
  transcribeModel: USER_TRANSCRIPT_MODEL,
  transcribedAt: new Date().toISOString(),
  status: 'ready',
  error: null,
  words: null,
})

/** The user's words, over the machine's, which are kept behind them, or where there were none. */
export const updateUserTranscript = (
  index: WritableIndex,
  sourceId: string,
  segments: readonly TranscriptSegment[],
  { speechKindIfNew = null }: { speechKindIfNew?: SpeechKind | null | undefined } = {},
) =>
  withTransaction(index, () => {
    // Released words may give way because a copy was kept. There's none of these.
    protectUserWrittenTranscript(index, sourceId)
    const before = getTranscript(index, sourceId)
    const words = { segments: [...segments], text: textOf(segments), userEdited: true }
    const stored =
      before?.status === 'ready'
        ? storeAndReadBack(
            index,
            {
              ...before,
              ...words,
              originalText: before.originalText ?? before.text,
              originalSegments: before.originalSegments ?? before.segments,
            },
            'update',
          )
        : storeAndReadBack(
            index,
            {
              ...writtenFromNothing(sourceId, segments, USER_TRANSCRIPT_BACKEND),
              speechKind: speechKindIfNew,
              vocalsSeparated: before?.vocalsSeparated ?? false,
            },
            'create',
          )
    publishTranscript(index, stored)
    return stored
  })

/** Whether something heard stands behind the user's words. Those typed where there was nothing exist nowhere else. */
export const hasWordsBehind = (row: TranscriptRow) =>
  !isUserWrittenTranscript(row) &&
  Boolean(row.originalText?.trim()) &&
  // What came from another device without any is its own original.
  !isDeepStrictEqual(row.originalSegments, row.segments)

/**
 * Puts the machine's words back, where there are any. Devices would bring the user's back at the next sync if they weren't
 * told.
 */
export const resetUserTranscript = (index: WritableIndex, sourceId: string) =>
  withTransaction(index, () => {
    const before = getTranscript(index, sourceId)
    if (!before) throw new Error('No transcript to reset')
    if (!hasWordsBehind(before)) return before
    if (before.userEdited) enqueueOutboxOps(index, [transcriptRevertOp(sourceId)])
    return storeAndReadBack(
      index,
      {
        ...before,
        text: before.originalText ?? before.text,
        segments: before.originalSegments ?? before.segments,
        userEdited: false,
      },
      'reset',
    )
  })

/** The recording has no words again, not even the machine's. */
export function clearUserTranscript(index: WritableIndex, sourceId: string) {
  index.prepare('DELETE FROM transcripts WHERE source_id = ?').run(sourceId)
}

/** The user clears the words. To other devices that's an edit as any: they get the user's empty ones. */
export const withdrawTranscript = (index: WritableIndex, sourceId: string) =>
  withTransaction(index, () => {
    const before = getTranscript(index, sourceId)
    // What is heard from now on has nothing to go below.
    if (getTypedWords(index, sourceId)) setTypedWords(index, sourceId, [])
    if (!before) return
    clearUserTranscript(index, sourceId)
    if (isPhoneId(sourceId)) return dropOutboxOps(index, sourceId, 'transcript.set')
    const cleared = writtenFromNothing(sourceId, [], CLEARED_TRANSCRIPT_BACKEND)
    storeTranscript(index, cleared)
    publishTranscript(index, cleared)
  })

/** All that there is of a recording's words, for an undo of what the user does to them next. */
export const readWordsBefore = (index: ReadableIndex, sourceId: string) => ({
  // Also the empty ones of words that were cleared before.
  transcript: getTranscriptsByIds(index, [sourceId]).get(sourceId) ?? null,
  typed: getTypedWords(index, sourceId)?.segments ?? [],
})
export type WordsBefore = ReturnType<typeof readWordsBefore>

/**
 * Undoes an edit: the user's own words are theirs again, and the machine's the machine's. A recording may have taken the track
 * over since.
 * `lastOp` is the latest from before they were edited: what nobody was told yet, nobody will be.
 */
export const putWordsBack = (
  index: WritableIndex,
  sourceId: string,
  { transcript, typed }: WordsBefore,
  lastOp?: number,
) =>
  withTransaction(index, () => {
    if (getTypedWords(index, sourceId)) setTypedWords(index, sourceId, typed)
    // A revert also takes away what was typed elsewhere and has yet to arrive here.
    const stands =
      transcript?.userEdited ||
      (lastOp !== undefined && dropOpsAfter(index, lastOp, sourceId, 'transcript.set'))
    const withdrawn = stands ? [] : [transcriptRevertOp(sourceId)]
    if (transcript) {
      const row = { ...transcript, sourceId }
      storeTranscript(index, row)
      protectUserWrittenTranscript(index, sourceId)
      publishTranscript(index, row, withdrawn)
    } else {
      clearUserTranscript(index, sourceId)
      if (!isPhoneId(sourceId)) enqueueOutboxOps(index, withdrawn)
    }
  })

const changeBackend = (index: WritableIndex, sourceId: string, from: string, to: string) => {
  index
    .prepare('UPDATE transcripts SET transcribe_backend = ? WHERE source_id = ? AND transcribe_backend = ?')
    .run(to, sourceId, from)
}

/** Lets the next forced transcript replace words that the user wrote from nothing. They stay until it arrives. */
export const releaseUserWrittenTranscript = (index: WritableIndex, sourceId: string) =>
  changeBackend(index, sourceId, USER_TRANSCRIPT_BACKEND, RELEASED_TRANSCRIPT_BACKEND)

/** For when the user asks for words: lets this Mac also hear a recording whose words were cleared on another device. */
export function releaseClearedWords(index: WritableIndex, sourceId: string) {
  index
    .prepare('UPDATE transcripts SET transcribe_model = ? WHERE source_id = ? AND transcribe_backend = ?')
    .run(USER_TRANSCRIPT_MODEL, sourceId, CLEARED_TRANSCRIPT_BACKEND)
}

/** Released words that nothing replaced are the user's own again. */
export const protectUserWrittenTranscript = (index: WritableIndex, sourceId: string) =>
  changeBackend(index, sourceId, RELEASED_TRANSCRIPT_BACKEND, USER_TRANSCRIPT_BACKEND)

/** Makes released words that a crash left behind the user's own again, or the next machine could replace them. */
export function protectUserWrittenTranscripts(index: WritableIndex) {
  index
    .prepare('UPDATE transcripts SET transcribe_backend = ? WHERE transcribe_backend = ?')
    .run(USER_TRANSCRIPT_BACKEND, RELEASED_TRANSCRIPT_BACKEND)
}
