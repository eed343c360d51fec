import { TAKE_DEVICE_ID } from '../library/sources/takeSource.ts'
import { isAppOwnedSourceId, isNewRecordingId } from '../shared/sourceIds.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import type { LibraryProgress } from './libraryProgress.ts'

/** What was asked for comes first, in the order it was asked for. */
export function orderByRequest(recordings: readonly VoiceMemoRecord[], requested: readonly string[]) {
  const byId = new Map(recordings.map((recording) => [recording.sourceId, recording]))
  const first = new Set(requested.flatMap((id) => byId.get(id) ?? []))
  return [...first, ...recordings.filter((recording) => !first.has(recording))]
}

/** Another Mac's new recording gets its words and title there. */
export const isMadeElsewhere = ({ sourceId, deviceId }: VoiceMemoRecord) =>
  isNewRecordingId(sourceId) && deviceId !== TAKE_DEVICE_ID

/** What still has to be worked on, in the order to do it. Mostly a failed recording gets another try only when asked for. */
export function selectPendingRecordings(
  library: readonly VoiceMemoRecord[],
  { attempted, deleted, awaitingTitle, requested, secondTries }: LibraryProgress,
) {
  const again = new Set([...requested, ...secondTries])
  const last = new Set(secondTries)
  const pending = library.filter((recording) => {
    const { sourceId, resolvedBackupPath } = recording
    if (!resolvedBackupPath || deleted.has(sourceId) || isMadeElsewhere(recording)) return false
    return !awaitingTitle.has(sourceId) && (!attempted.has(sourceId) || again.has(sourceId))
  })
  const firstTries = pending.flatMap(({ sourceId }) => (last.has(sourceId) ? [] : sourceId))
  return orderByRequest(pending, [...requested, ...firstTries, ...last])
}

/**
 * Leaves out the library as it was when setup ended, which the user has processed when they like. What has no date counts
 * as part of it.
 */
export function pastLibraryHorizon(
  recordings: readonly VoiceMemoRecord[],
  horizon: number | null,
  requested: readonly string[],
) {
  if (horizon === null) return [...recordings]
  const asked = new Set(requested)
  return recordings.filter(
    ({ sourceId, recordedAt }) =>
      asked.has(sourceId) || isAppOwnedSourceId(sourceId) || Date.parse(recordedAt ?? '') >= horizon,
  )
}
