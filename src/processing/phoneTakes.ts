import type { WritableIndex } from '../database/access.ts'
import { enqueueOutboxOps } from '../database/outbox.ts'
import {
  listPhoneTranscribedIds,
  markPhoneCatchUpCounted,
  markPhoneTranscribed,
  type PhoneTranscriptionOutcome,
  phoneCatchUpCounted,
} from '../database/phoneTranscriptions.ts'
import { listDeletedSourceIds } from '../database/recordingState.ts'
import { withTransaction } from '../database/transaction.ts'
import { getShownTranscriptsByIds, getTranscript, storeTranscript } from '../database/transcripts.ts'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { newestFirst } from '../library/newestFirst.ts'
import type { PassControl } from '../runtime/passControl.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { isPublishableTranscript, transcriptSetOp } from '../shared/opBuilders.ts'
import { isPhoneId } from '../shared/sourceIds.ts'
import type { TranscriptRow } from '../shared/transcript.ts'
import { whisperPresent } from '../transcription/whisperPresent.ts'
import type { VoiceMemoRecord, VoiceMemoSource } from '../voice-memos/types.ts'
import { processRecordingRecord } from './processRecording.ts'

/** This Mac's own recordings come first, and there may be a whole phone's library to catch up with. */
const TAKES_PER_PASS = 4

export interface PhonePassResult {
  published: number
  noWords: number
  failed: number
  /** Still to be done by later passes. */
  left: number
}

const COUNTERS = { published: 'published', no_words: 'noWords', failed: 'failed' } as const

/** What was sung today never waits for the rest. */
export const selectPhoneTakesToTranscribe = (
  library: readonly VoiceMemoRecord[],
  worked: ReadonlySet<string>,
  deleted: ReadonlySet<string>,
  transcripts: ReadonlyMap<string, Pick<TranscriptRow, 'userEdited'>>,
) =>
  library
    .filter(
      ({ sourceId, resolvedBackupPath }) =>
        isPhoneId(sourceId) &&
        resolvedBackupPath !== null &&
        !deleted.has(sourceId) &&
        !worked.has(sourceId) &&
        !transcripts.get(sourceId)?.userEdited,
    )
    .sort(newestFirst)

function readOwed(index: WritableIndex, library: readonly VoiceMemoRecord[]) {
  const ids = library.map(({ sourceId }) => sourceId).filter(isPhoneId)
  const owed = selectPhoneTakesToTranscribe(
    library,
    listPhoneTranscribedIds(index),
    listDeletedSourceIds(index),
    getShownTranscriptsByIds(index, ids, { withCleared: true }),
  )
  if (!phoneCatchUpCounted(index)) {
    markPhoneCatchUpCounted(index)
    logger.info('sync.phone_transcripts.catch_up', { takes: owed.length })
  }
  return owed
}

/**
 * Tells the phone what was heard. Where that was nothing, the phone's own words come back, unless the user has edited or
 * cleared them in the meantime.
 */
export const settle = (
  index: WritableIndex,
  sourceId: string,
  before: TranscriptRow | null,
  hasThrown: boolean,
) =>
  withTransaction(index, (): PhoneTranscriptionOutcome => {
    const after = getTranscript(index, sourceId)
    const isTheirs = after ? after.userEdited : before !== null
    const isFresh =
      !hasThrown &&
      !isTheirs &&
      after !== null &&
      isPublishableTranscript(after) &&
      after.transcribedAt !== before?.transcribedAt
    if (isFresh) enqueueOutboxOps(index, [transcriptSetOp(sourceId, after)])
    else if (before && !isTheirs) storeTranscript(index, before)
    const outcome = isFresh ? 'published' : hasThrown && !isTheirs ? 'failed' : 'no_words'
    markPhoneTranscribed(index, sourceId, outcome)
    return outcome
  })

/** Answers whether it threw. What else goes wrong shows in the words. */
async function hearAnew(take: VoiceMemoRecord, withIndex: WithIndex) {
  try {
    await processRecordingRecord(take, { transcribeOnly: true }, withIndex)
    return false
  } catch (error) {
    logger.error('watch.phone_transcribe.failed', {
      sourceId: take.sourceId.slice(0, 16),
      message: errorMessage(error),
    })
    return true
  }
}

/**
 * Writes down what the phone recorded as it does this Mac's own recordings, which comes out better where somebody sings, and
 * tells the phone the words. Each recording gets one try.
 */
export async function transcribePhoneTakes(
  { source, library }: { source: VoiceMemoSource; library: readonly VoiceMemoRecord[] },
  control: PassControl | undefined,
  withIndex: WithIndex = libraryIndex,
): Promise<PhonePassResult> {
  const owed = withIndex((index) => readOwed(index, library))
  const result: PhonePassResult = { published: 0, noWords: 0, failed: 0, left: owed.length }
  for (const take of owed.slice(0, TAKES_PER_PASS)) {
    // The speech model may go at any time. Without it every try would be lost.
    if (control?.shouldStop() || control?.isAwaited?.() || !whisperPresent()) break
    result.left--
    const { sourceId } = take
    // Its file may have moved or gone since the library was listed.
    const resolvedBackupPath = await source.resolveAudio(take)
    // Read last: an edit made while the file is looked for would pass for older words, which give way.
    const before = withIndex((index) => getTranscript(index, sourceId))
    if (before?.userEdited || !resolvedBackupPath) continue
    const hasThrown = await hearAnew({ ...take, resolvedBackupPath }, withIndex)
    const outcome = withIndex((index) => settle(index, sourceId, before, hasThrown))
    result[COUNTERS[outcome]]++
    logger.info('watch.phone_transcribe.done', { sourceId: sourceId.slice(0, 16), outcome })
  }
  return result
}
