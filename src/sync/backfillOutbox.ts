import { readAgreed } from '../container/librarySnapshot.ts'
import type { MergedRecording } from '../container/mergedRecording.ts'
import type { ReadableIndex, WritableIndex } from '../database/access.ts'
import { DEFAULT_RECORDING_LABELS, getLabelTimesByIds, getRecordingLabelsByIds } from '../database/labels.ts'
import {
  enqueueOutboxOps,
  listAnnouncedSourceIds,
  markAnnounced,
  markBackfilled,
  markTranscriptsBackfilled,
  readPublishState,
  transcriptsBackfilled,
} from '../database/outbox.ts'
import { readOwedOps, readWaitingTimes } from '../database/owedOps.ts'
import { listProcessedSourceIds } from '../database/progress.ts'
import { getRecordingStates, getStateTimesByIds } from '../database/recordingState.ts'
import { getTitleSuggestionsByIds } from '../database/titleSuggestions.ts'
import { readThenWrite, withTransaction } from '../database/transaction.ts'
import { getTranscriptsByIds } from '../database/transcripts.ts'
import { logger } from '../diagnostics/logger.ts'
import { CONTAINER_LIBRARY_SNAPSHOT_PATH } from '../filesystem/paths.ts'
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
import { agreedOps, toldAt } from './agreedOps.ts'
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
 * Told as of the time when it was changed here, it beats nothing that another Mac with the same memos, or the phone, has changed
 * since.
 */
const asOldNews = (since: string | null | undefined) =>
  formatSyncTimestamp(new Date(Math.min(Date.parse(since ?? '') || 0, Date.now())))

interface Announcement {
  ops: OutboxOp[]
  publishedAt?: string
}

/** When things were told before, here or elsewhere, or are about to be. */
interface Told {
  waiting: ReturnType<typeof readWaitingTimes>
  agreed: ReadonlyMap<string, MergedRecording>
}

/** All this Mac knows of some recordings, each thing with the time of its last edit. */
function announcementsOf(
  index: ReadableIndex,
  takes: readonly BackfillTake[],
  deviceUdid: string,
  capture: ReadonlyMap<string, CaptureBlock>,
  { waiting, agreed }: Told,
): Announcement[] {
  const ids = takes.map(({ sourceId }) => sourceId)
  const labels = getRecordingLabelsByIds(index, ids)
  const labelTimes = getLabelTimesByIds(index, ids)
  const titles = getTitleSuggestionsByIds(index, ids)
  const states = getRecordingStates(index, ids)
  const stateTimes = getStateTimesByIds(index, ids)
  const transcripts = getTranscriptsByIds(index, ids)
  return takes.flatMap((take) => {
    const { sourceId } = take
    const record = agreed.get(sourceId)
    const told = record ? agreedOps(record) : []
    // A row's own time comes last: it also moves when a machine works on the recording.
    const dated = (ops: readonly OutboxOp[], changedAt: string | undefined) =>
      ops.map((op) => ({
        ops: [op],
        publishedAt: waiting(op) ?? toldAt(told, op) ?? asOldNews(changedAt),
      }))
    const title = titles.get(sourceId)
    const words = transcripts.get(sourceId)
    const state = states.get(sourceId)
    const labelOps = labelChangeOps(sourceId, {
      before: DEFAULT_RECORDING_LABELS,
      after: labels.get(sourceId) ?? DEFAULT_RECORDING_LABELS,
    })
    const isAnew = record?.createdByDeviceId === deviceUdid
    const described = capture.get(sourceId) ?? (isAnew ? (record.capture as CaptureBlock | null) : null)
    return [
      { ops: [recordingCreatedOp(sourceId, { ...take, deviceUdid, capture: described })] },
      ...dated(labelOps, labelTimes.get(sourceId)),
      ...dated(titleOps(sourceId, title), title?.suggestedAt),
      ...dated(transcriptOps(sourceId, words), words?.transcribedAt),
      ...dated(state ? [stateSetOp(sourceId, state)] : [], stateTimes.get(sourceId)),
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

  const told: Told = {
    waiting: readWaitingTimes(index),
    agreed: readAgreed(CONTAINER_LIBRARY_SNAPSHOT_PATH),
  }
  let ops = 0
  for (let at = 0; at < kept.length; at += TAKES_AT_ONCE) {
    const some = kept.slice(at, at + TAKES_AT_ONCE)
    ops += readThenWrite(
      index,
      () => announcementsOf(index, some, deviceId, capture, told),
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
