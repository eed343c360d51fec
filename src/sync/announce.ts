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
import { type CaptureBlock, formatSyncTimestamp, type OutboxOp } from '../shared/syncOp.ts'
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

/**
 * How a recording stands here is told as if it had always been so. Each change since has an op of its own, and another Mac with
 * the same memos, or the phone, may have changed more.
 */
const asOldNews = (since: string | null) =>
  formatSyncTimestamp(new Date(Math.min(Date.parse(since ?? '') || 0, Date.now())))

/** All this Mac knows of some recordings, the oldest first. */
function announcementsOf(
  index: WritableIndex,
  takes: readonly BackfillTake[],
  deviceUdid: string,
  capture: ReadonlyMap<string, CaptureBlock>,
): { ops: OutboxOp[]; publishedAt?: string }[] {
  const ids = takes.map(({ sourceId }) => sourceId)
  const labels = getRecordingLabelsByIds(index, ids)
  const titles = getTitleSuggestionsByIds(index, ids)
  const states = getRecordingStates(index, ids)
  const transcripts = getTranscriptsByIds(index, ids)
  return takes.toSorted(oldestFirst).flatMap((take) => {
    const { sourceId } = take
    const state = states.get(sourceId)
    const known = [
      ...labelChangeOps(sourceId, {
        before: DEFAULT_RECORDING_LABELS,
        after: labels.get(sourceId) ?? DEFAULT_RECORDING_LABELS,
      }),
      ...titleOps(sourceId, titles.get(sourceId)),
      ...transcriptOps(sourceId, transcripts.get(sourceId)),
      ...(state ? [stateSetOp(sourceId, state)] : []),
    ]
    return [
      { ops: [recordingCreatedOp(sourceId, { ...take, deviceUdid, capture: capture.get(sourceId) })] },
      { ops: known, publishedAt: asOldNews(take.recordedAt) },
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
  const result = withTransaction(index, () => {
    const announced = listAnnouncedSourceIds(index)
    const unheard = takes.filter((take) => isFromThisMac(take) && !announced.has(take.sourceId))
    const allowed = unheard.filter(({ sourceId }) => includeVoiceMemos || !isVoiceMemosKeyed(sourceId))
    const processed = includeUnprocessed ? null : listProcessedSourceIds(index)
    const kept = allowed.filter(({ sourceId }) => processed?.has(sourceId) ?? true)
    if (!kept.length) return null

    const announcements = announcementsOf(index, kept, deviceId, capture)
    for (const { ops, publishedAt } of announcements) enqueueOutboxOps(index, ops, publishedAt)
    const ops = announcements.reduce((sum, { ops }) => sum + ops.length, 0)
    markAnnounced(
      index,
      kept.map(({ sourceId }) => sourceId),
    )
    if (readPublishState(index).backfilledAt === null) markBackfilled(index, ops)
    return {
      takes: kept.length,
      ops,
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
    const rows = [...getTranscriptsByIds(index, ids).values()].filter(isPublishableTranscript)
    for (const row of rows)
      enqueueOutboxOps(index, [transcriptSetOp(row.sourceId, row)], asOldNews(row.transcribedAt))
    markTranscriptsBackfilled(index)
    return rows.length
  })
  logger.info('sync.transcripts_backfilled', { queued })
  return queued
}
