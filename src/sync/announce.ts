import type { WritableIndex } from '../database/access.ts'
import { DEFAULT_RECORDING_LABELS, getRecordingLabelsByIds } from '../database/labels.ts'
import {
  enqueueOutboxOps,
  listAnnouncedSourceIds,
  listOutboxOps,
  markAnnounced,
  markBackfilled,
  markTranscriptsBackfilled,
  readPublishState,
  transcriptsBackfilled,
} from '../database/outbox.ts'
import { listProcessedSourceIds } from '../database/progress.ts'
import { getRecordingStates } from '../database/recordingState.ts'
import { getTitleSuggestionsByIds } from '../database/titleSuggestions.ts'
import { withTransaction } from '../database/transaction.ts'
import { getTranscriptsByIds } from '../database/transcripts.ts'
import { logger } from '../diagnostics/logger.ts'
import { isPublishBacklogEnabled, isPublishVoiceMemoTakesEnabled } from '../settings/switches.ts'
import {
  isPublishableTranscript,
  labelChangeOps,
  recordingCreatedOp,
  stateSetOp,
  titleOps,
  transcriptSetOp,
} from '../shared/opBuilders.ts'
import { isPhoneId } from '../shared/sourceIds.ts'
import type { CaptureBlock, OutboxOp } from '../shared/syncOp.ts'
import type { TranscriptRow } from '../shared/transcript.ts'
import { type BackfillTake, isFromThisMac, oldestFirst } from './backfillTake.ts'

export interface AnnounceResult {
  takes: number
  ops: number
  skippedVoiceMemos: number
  skippedUnprocessed: number
}

/** Voice Memos gives its recordings bare UUIDs; every other id says where it comes from. */
export const isVoiceMemosKeyed = (sourceId: string) => /^[0-9a-f-]{36}$/i.test(sourceId)

const transcriptOps = (sourceId: string, row: TranscriptRow | undefined) =>
  row && isPublishableTranscript(row) ? [transcriptSetOp(sourceId, row)] : []

/** All this Mac knows of some recordings, the oldest first. */
function announcementOf(
  index: WritableIndex,
  takes: readonly BackfillTake[],
  deviceUdid: string,
  capture: ReadonlyMap<string, CaptureBlock>,
): OutboxOp[] {
  const ids = takes.map(({ sourceId }) => sourceId)
  const labels = getRecordingLabelsByIds(index, ids)
  const titles = getTitleSuggestionsByIds(index, ids)
  const states = getRecordingStates(index, ids)
  const transcripts = getTranscriptsByIds(index, ids)
  return takes.toSorted(oldestFirst).flatMap((take) => {
    const { sourceId } = take
    const state = states.get(sourceId)
    return [
      recordingCreatedOp(sourceId, { ...take, deviceUdid, capture: capture.get(sourceId) }),
      ...labelChangeOps(sourceId, {
        before: DEFAULT_RECORDING_LABELS,
        after: labels.get(sourceId) ?? DEFAULT_RECORDING_LABELS,
      }),
      ...titleOps(sourceId, titles.get(sourceId)),
      ...transcriptOps(sourceId, transcripts.get(sourceId)),
      ...(state ? [stateSetOp(sourceId, state)] : []),
    ]
  })
}

/**
 * Tells the phone of the recordings it hasn't heard of. One that the settings hold back for now is told of once they let it
 * pass. Null when there was nothing to tell.
 */
export function backfillOutbox(
  index: WritableIndex,
  takes: readonly BackfillTake[],
  {
    deviceId,
    capture = new Map(),
    includeVoiceMemos = isPublishVoiceMemoTakesEnabled(),
    includeUnprocessed = isPublishBacklogEnabled(),
  }: {
    deviceId: string
    capture?: ReadonlyMap<string, CaptureBlock>
    includeVoiceMemos?: boolean
    includeUnprocessed?: boolean
  },
): AnnounceResult | null {
  // What is read here is told as the latest news. An edit stored in between would lose to the older state.
  const result = withTransaction(index, () => {
    const announced = listAnnouncedSourceIds(index)
    const unheard = takes.filter((take) => isFromThisMac(take) && !announced.has(take.sourceId))
    const allowed = unheard.filter(({ sourceId }) => includeVoiceMemos || !isVoiceMemosKeyed(sourceId))
    const processed = includeUnprocessed ? null : listProcessedSourceIds(index)
    const kept = allowed.filter(({ sourceId }) => processed?.has(sourceId) ?? true)
    if (!kept.length) return null

    const ops = announcementOf(index, kept, deviceId, capture)
    enqueueOutboxOps(index, ops)
    markAnnounced(
      index,
      kept.map(({ sourceId }) => sourceId),
    )
    if (readPublishState(index).backfilledAt === null) markBackfilled(index, ops.length)
    return {
      takes: kept.length,
      ops: ops.length,
      skippedVoiceMemos: unheard.length - allowed.length,
      skippedUnprocessed: allowed.length - kept.length,
    }
  })
  if (result) logger.info('sync.announce', { ...result, includeVoiceMemos })
  return result
}

/** Earlier versions announced recordings without their words. Told once, those follow; answers how many did. */
export function backfillTranscripts(index: WritableIndex) {
  if (transcriptsBackfilled(index)) return 0
  const queued = withTransaction(index, () => {
    const waiting = new Set(
      listOutboxOps(index)
        .filter(({ type }) => type === 'transcript.set')
        .map(({ sourceId }) => sourceId),
    )
    const ids = [...listAnnouncedSourceIds(index)].filter((id) => !isPhoneId(id) && !waiting.has(id))
    const ops = [...getTranscriptsByIds(index, ids)].flatMap(([id, row]) => transcriptOps(id, row))
    enqueueOutboxOps(index, ops)
    markTranscriptsBackfilled(index)
    return ops.length
  })
  logger.info('sync.transcripts_backfilled', { queued })
  return queued
}
