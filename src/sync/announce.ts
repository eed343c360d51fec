import type { ReadableIndex, WritableIndex } from '../database/access.ts'
import { DEFAULT_RECORDING_LABELS, getRecordingLabelsByIds } from '../database/labels.ts'
import {
  enqueueOutboxOps,
  listAnnouncedSourceIds,
  markAnnounced,
  markBackfilled,
  markTranscriptsBackfilled,
  readPublishState,
  transcriptsBackfilled,
} from '../database/outbox.ts'
import { readOwedOps } from '../database/owedOps.ts'
import { listProcessedSourceIds } from '../database/progress.ts'
import { getRecordingStates } from '../database/recordingState.ts'
import { getTitleSuggestionsByIds } from '../database/titleSuggestions.ts'
import { readThenWrite, withTransaction } from '../database/transaction.ts'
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

/** The words of a whole library at once would keep the user's own changes waiting until they fail. */
const TAKES_AT_ONCE = 100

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

interface Announcement {
  ops: OutboxOp[]
  publishedAt?: string
}

/** All this Mac knows of some recordings. */
function announcementsOf(
  index: ReadableIndex,
  takes: readonly BackfillTake[],
  deviceUdid: string,
  capture: ReadonlyMap<string, CaptureBlock>,
): Announcement[] {
  const ids = takes.map(({ sourceId }) => sourceId)
  const labels = getRecordingLabelsByIds(index, ids)
  const titles = getTitleSuggestionsByIds(index, ids)
  const states = getRecordingStates(index, ids)
  const transcripts = getTranscriptsByIds(index, ids)
  return takes.flatMap((take) => {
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

/** Answers how many ops that took. */
function announce(
  index: WritableIndex,
  takes: readonly BackfillTake[],
  announcements: readonly Announcement[],
) {
  for (const { ops, publishedAt } of announcements) enqueueOutboxOps(index, ops, publishedAt)
  markAnnounced(
    index,
    takes.map(({ sourceId }) => sourceId),
  )
  return announcements.reduce((sum, { ops }) => sum + ops.length, 0)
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
  const announced = listAnnouncedSourceIds(index)
  const unheard = takes.filter((take) => isFromThisMac(take) && !announced.has(take.sourceId))
  const allowed = unheard.filter(({ sourceId }) => includeVoiceMemos || !isVoiceMemosKeyed(sourceId))
  const processed = includeUnprocessed ? null : listProcessedSourceIds(index)
  const kept = allowed.filter(({ sourceId }) => processed?.has(sourceId) ?? true).sort(oldestFirst)
  if (!kept.length) return null

  let ops = 0
  for (let at = 0; at < kept.length; at += TAKES_AT_ONCE) {
    const some = kept.slice(at, at + TAKES_AT_ONCE)
    ops += readThenWrite(
      index,
      () => announcementsOf(index, some, deviceId, capture),
      (announcements) => announce(index, some, announcements),
    )
  }
  if (readPublishState(index).backfilledAt === null) markBackfilled(index, ops)
  const result = {
    takes: kept.length,
    ops,
    skippedVoiceMemos: unheard.length - allowed.length,
    skippedUnprocessed: allowed.length - kept.length,
  }
  logger.info('sync.announce', { ...result, includeVoiceMemos })
  return result
}

/** Earlier versions announced recordings without their words. Told once, those follow; answers how many did. */
export function backfillTranscripts(index: WritableIndex) {
  if (transcriptsBackfilled(index)) return 0
  const queued = withTransaction(index, () => {
    const owes = readOwedOps(index)
    const ids = [...listAnnouncedSourceIds(index)].filter(
      (id) => !isPhoneId(id) && !owes(id, 'transcript.set'),
    )
    const rows = [...getTranscriptsByIds(index, ids).values()].filter(isPublishableTranscript)
    for (const row of rows)
      enqueueOutboxOps(index, [transcriptSetOp(row.sourceId, row)], asOldNews(row.transcribedAt))
    markTranscriptsBackfilled(index)
    return rows.length
  })
  logger.info('sync.transcripts_backfilled', { queued })
  return queued
}
