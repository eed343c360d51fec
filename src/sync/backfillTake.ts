import { CONTAINER_DEVICE_ID } from '../library/sources/containerSource.ts'
import { TAKE_DEVICE_ID } from '../library/sources/takeSource.ts'
import { finiteNumber } from '../shared/finiteNumber.ts'
import { isPhoneId } from '../shared/sourceIds.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'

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

const aboveZero = (value: unknown) => Math.max(finiteNumber(value) ?? 0, 0) || null

const recordedFacts = ({
  inputName,
  sampleRate,
  channels,
}: VoiceMemoRecord['rawMetadata']): RecordedFacts => ({
  inputName: typeof inputName === 'string' && inputName ? inputName : null,
  sampleRate: aboveZero(sampleRate),
  channels: aboveZero(channels),
})

export const takeOf = ({ resolvedBackupPath, rawMetadata, ...record }: VoiceMemoRecord): BackfillTake => ({
  sourceId: record.sourceId,
  recordedAt: record.recordedAt,
  durationSeconds: record.durationSeconds,
  fileSizeBytes: record.fileSizeBytes,
  audioPath: resolvedBackupPath,
  deviceId: record.deviceId,
  title: record.title,
  recorded: record.deviceId === TAKE_DEVICE_ID ? recordedFacts(rawMetadata) : null,
})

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
