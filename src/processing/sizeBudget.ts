import type { VoiceMemoRecord } from '../voice-memos/types.ts'

const timeOf = ({ recordedAt }: VoiceMemoRecord) => {
  const time = Date.parse(recordedAt ?? '')
  return Number.isNaN(time) ? Number.NEGATIVE_INFINITY : time
}

/** Newest first. What has no date comes last. */
export const sortRecordingsByDateDesc = (recordings: readonly VoiceMemoRecord[]) =>
  recordings
    .map((recording) => ({ recording, time: timeOf(recording) }))
    .sort((a, b) =>
      a.time === b.time ? a.recording.sourceId.localeCompare(b.recording.sourceId) : b.time - a.time,
    )
    .map(({ recording }) => recording)

export interface SizeBudgetSelection {
  selected: readonly VoiceMemoRecord[]
  /** All audio whose size is known, the share of it that was asked for, and what was chosen. */
  totalBytes: number
  budgetBytes: number
  selectedBytes: number
}

/** The first recordings that make up a share of all their audio. The last of them may go past it, so there is always one. */
export function selectBySizeBudget(
  recordings: readonly VoiceMemoRecord[],
  percent: number,
): SizeBudgetSelection {
  const share = Math.min(100, Math.max(0, percent))
  const sized = recordings.flatMap((recording) => {
    const bytes = recording.resolvedBackupPath ? (recording.fileSizeBytes ?? 0) : 0
    return bytes > 0 ? [{ recording, bytes }] : []
  })
  const totalBytes = sized.reduce((sum, { bytes }) => sum + bytes, 0)
  const selected: VoiceMemoRecord[] = []
  if (share === 0 || totalBytes === 0) return { selected, totalBytes, budgetBytes: 0, selectedBytes: 0 }

  const budgetBytes = Math.floor((totalBytes * share) / 100)
  let selectedBytes = 0
  for (const { recording, bytes } of sized) {
    if (selected.length && selectedBytes >= budgetBytes) break
    selected.push(recording)
    selectedBytes += bytes
  }
  return { selected, totalBytes, budgetBytes, selectedBytes }
}
