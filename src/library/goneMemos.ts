import { isDeepStrictEqual } from 'node:util'
import type { ReadableIndex, WritableIndex } from '../database/access.ts'
import { getModifiedAt } from '../database/progress.ts'
import {
  type KeptRecording,
  listKeptRecordings,
  listLostRecordings,
  listSourceIdsWithUserWords,
  upsertRecording,
} from '../database/recordings.ts'
import { withTransaction } from '../database/transaction.ts'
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

/** As people see it: the other names that Voice Memos has for a memo go with it. */
const keptOf = (memo: VoiceMemoRecord): KeptRecording => ({
  sourceId: memo.sourceId,
  title: voiceMemosName(memo) ?? memo.title,
  recordedAt: memo.recordedAt,
  durationSeconds: memo.durationSeconds,
})

/** Keeps what a memo is known by, since the user's words under it outlive it. */
export function keepMemo(index: WritableIndex, memo: VoiceMemoRecord, now?: string) {
  if (memo.deviceId === SYNCED_STORE_DEVICE_ID) upsertRecording(index, { ...memo, ...keptOf(memo) }, now)
}

/**
 * Does that for all memos with words by the user that were renamed since, or that nothing was kept of: the words may come from
 * an earlier version, an old snapshot or another Mac. None counts as changed by that.
 */
export function keepMemosWithWords(index: WritableIndex, listed: readonly VoiceMemoRecord[]) {
  const written = listSourceIdsWithUserWords(index)
  const kept = listKeptRecordings(index)
  const memos = listed.filter(
    (memo) =>
      memo.deviceId === SYNCED_STORE_DEVICE_ID &&
      written.has(memo.sourceId) &&
      !isDeepStrictEqual(kept.get(memo.sourceId), keptOf(memo)),
  )
  if (!memos.length) return
  withTransaction(index, () => {
    for (const memo of memos) keepMemo(index, memo, getModifiedAt(index, memo.sourceId) ?? undefined)
  })
}

/** The memos that no source lists any more, for the words that the user wrote under them. They have no sound. */
export function listGoneMemos(index: ReadableIndex, listed: readonly VoiceMemoRecord[]) {
  const lost = listLostRecordings(index, new Set(listed.map(({ sourceId }) => sourceId)))
  return lost.map(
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
