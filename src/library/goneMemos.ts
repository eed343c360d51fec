import { isDeepStrictEqual } from 'node:util'
import type { WritableIndex } from '../database/access.ts'
import { getModifiedAt } from '../database/progress.ts'
import { type KeptRecording, listWrittenRecordings, upsertRecording } from '../database/recordings.ts'
import { withTransaction } from '../database/transaction.ts'
import { logger } from '../diagnostics/logger.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { SYNCED_STORE_DEVICE_ID } from '../shared/sourceIds.ts'
import { voiceMemosName } from '../voice-memos/memoNames.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'

/**
 * The source of memos that are gone from Voice Memos. Under that one's own id, a new title given here could go to another memo
 * there that is called the same.
 */
const GONE_MEMO_DEVICE_ID = 'gone-memos'

export const isGoneMemo = ({ deviceId }: Pick<VoiceMemoRecord, 'deviceId'>) =>
  deviceId === GONE_MEMO_DEVICE_ID

/** A memo of Voice Memos, be it still there or gone. */
export const isMemo = (recording: Pick<VoiceMemoRecord, 'deviceId'>) =>
  recording.deviceId === SYNCED_STORE_DEVICE_ID || isGoneMemo(recording)

/** As people see it: the other names that Voice Memos has for a memo go with it. */
const keptOf = (memo: VoiceMemoRecord) =>
  ({
    sourceId: memo.sourceId,
    deviceId: SYNCED_STORE_DEVICE_ID,
    title: voiceMemosName(memo) ?? memo.title,
    recordedAt: memo.recordedAt,
    durationSeconds: memo.durationSeconds,
  }) satisfies KeptRecording

/** Keeps what a memo is known by, since the user's words under it outlive it. A restore may have taken that from one that is gone. */
export function keepMemo(index: WritableIndex, memo: VoiceMemoRecord, now?: string) {
  if (isMemo(memo)) upsertRecording(index, { ...memo, ...keptOf(memo) }, now)
}

/**
 * Does that for memos that were renamed since, or that nothing was kept of: the words may come from an earlier version, an old
 * snapshot or another Mac. None counts as changed by that.
 */
function keepAnew(index: WritableIndex, memos: readonly VoiceMemoRecord[]) {
  try {
    // The library is listed all the time, and everybody would wait while another process writes.
    index.exec('PRAGMA busy_timeout = 0')
    withTransaction(index, () => {
      for (const memo of memos) keepMemo(index, memo, getModifiedAt(index, memo.sourceId) ?? undefined)
    })
  } catch (error) {
    // Nor may a full disk keep the library shut. The next listing tries again.
    logger.warn('library.memos_not_kept', { message: errorMessage(error) })
  }
}

/**
 * The memos that no source lists any more, for the words that the user wrote under them. They have no sound. What is kept of
 * the others is brought up to date.
 */
export function listGoneMemos(index: WritableIndex, listed: readonly VoiceMemoRecord[]) {
  const lost = new Map(listWrittenRecordings(index).map((kept) => [kept.sourceId, kept]))
  const changed = listed.filter((recording) => {
    const kept = lost.get(recording.sourceId)
    lost.delete(recording.sourceId)
    return kept && isMemo(recording) && !isDeepStrictEqual(kept, keptOf(recording))
  })
  if (changed.length) keepAnew(index, changed)
  return [...lost.values()]
    .filter(({ deviceId }) => deviceId !== null)
    .map(
      (kept): VoiceMemoRecord => ({
        ...kept,
        deviceId: GONE_MEMO_DEVICE_ID,
        originalRelativePath: null,
        resolvedBackupPath: null,
        fileSizeBytes: null,
        deleted: null,
        rawMetadata: {},
      }),
    )
}
