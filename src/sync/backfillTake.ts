import { CONTAINER_DEVICE_ID } from '../library/sources/containerSource.ts'
import { isPhoneId } from '../shared/sourceIds.ts'

/** What the app noted while it made a recording itself. */
export interface RecordedFacts {
  inputName: string | null
  sampleRate: number | null
  channels: number | null
}

/** One recording as a sync pass lists it. */
export interface BackfillTake {
  sourceId: string
  recordedAt: string | null
  durationSeconds: number | null
  fileSizeBytes: number | null
  audioPath: string | null
  /** The source that lists it. */
  deviceId: string
  title: string | null
  recorded: RecordedFacts | null
}

/**
 * What other devices told us of is theirs to announce and to supply. Told again by this Mac, its last known title would beat
 * the one they gave it since.
 */
export const isFromThisMac = ({ sourceId, deviceId }: Pick<BackfillTake, 'sourceId' | 'deviceId'>) =>
  deviceId !== CONTAINER_DEVICE_ID && !isPhoneId(sourceId)

/** An undated recording comes first. */
export function oldestFirst(a: { recordedAt: string | null }, b: { recordedAt: string | null }) {
  const [dateA, dateB] = [a.recordedAt ?? '', b.recordedAt ?? '']
  return Number(dateA > dateB) - Number(dateA < dateB)
}
