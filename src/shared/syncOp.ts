import { isRecord } from './isRecord.ts'
import type { SpeechKind } from './transcript.ts'

/**
 * What this Mac and the phone tell each other about a recording: one op for each change, kept for ever in the log of the
 * device that made it. Both sides must read, order and merge ops alike, so nothing here changes without the phone.
 */
export const SYNC_PROTOCOL_VERSION = 1

/** An op as it stands in a log. Types this build doesn't know and extra payload keys are kept and ignored. */
export interface SyncOp {
  /** `<deviceId>:<seq>` */
  id: string
  deviceId: string
  /** Counts from 1 in each device's log, without gaps; never used twice. */
  seq: number
  timestamp: string
  type: string
  sourceId: string
  payload: Record<string, unknown>
}

export type LifecycleState = 'active' | 'trashed' | 'deleted'

/** How a recording was made, as told when it's announced; an unprobed file has none. */
export interface CaptureBlock {
  audioFormat: string
  sampleRate: number
  channels: number
  bitrate: number | null
  imported: boolean
  bitDepth?: null
  inputRoute?: string | null
  deviceModel?: string | null
  appVersion?: string
}

/** The payloads this Mac writes. Peers write more types, which the merge reads as it finds them. */
export interface SyncPayloads {
  'recording.created': {
    recordedAt: string | null
    durationSeconds: number | null
    fileSizeBytes: number | null
    deviceUdid: string | null
    capture: CaptureBlock | null
    title?: string
  }
  'title.set': {
    title: string | null
    titleSource: 'user' | 'local'
    titleProvider: string | null
    titleModel: string | null
    suggestedAt: string | null
  }
  /** Takes back the user's own titles, so that the best machine title counts again. */
  'title.revert': Record<string, never>
  'transcript.set': {
    text: string
    segments: { t: number; text: string }[]
    transcribeBackend: string
    transcribeModel: string
    transcriptStatus: 'ready' | 'failed'
    transcriptError: string | null
    isPartial: boolean
    speechKind: SpeechKind | null
    sampleStartSeconds: number
    sampleSeconds: number
    userEdited: boolean
    transcribedAt: string | null
  }
  /** Takes back the user's own words. */
  'transcript.revert': Record<string, never>
  'tag.add': { tag: string }
  'tag.remove': { tag: string }
  'note.set': { note: string }
  'reviewed.set': { reviewed: boolean }
  'state.set': { state: LifecycleState }
  /** Ends a deletion; nothing else does. */
  'state.resurrect': Record<string, never>
}

/** A change still to be published; the log it goes into gives it its number and time. */
export type OutboxOp<Type extends keyof SyncPayloads = keyof SyncPayloads> = {
  [T in Type]: { sourceId: string; type: T; payload: SyncPayloads[T] }
}[Type]

export const PAYLOAD_TIMESTAMP_FIELDS = [
  'recordedAt',
  'transcribedAt',
  'suggestedAt',
  'analyzedAt',
  'editedAt',
] as const

/** The one form of a time that both sides accept: UTC with milliseconds, naming a real moment. */
export function isSyncTimestamp(value: string) {
  const time = Date.parse(value)
  return /^\d{4}-/.test(value) && !Number.isNaN(time) && formatSyncTimestamp(new Date(time)) === value
}

export const formatSyncTimestamp = (date: Date) => date.toISOString()

function need<T>(value: unknown, key: string, fits: (value: unknown) => value is T): T {
  if (!fits(value)) throw new Error(`SyncOp.${key} required`)
  return value
}
const isString = (value: unknown) => typeof value === 'string'
const isNumber = (value: unknown) => typeof value === 'number'

/** Reads one op strictly: repairing what the phone refuses would hide a writer's fault. */
export function parseSyncOp(raw: unknown): SyncOp {
  if (!isRecord(raw)) throw new Error('SyncOp must be an object')
  const op: SyncOp = {
    id: need(raw.id, 'id', isString),
    deviceId: need(raw.deviceId, 'deviceId', isString),
    seq: need(raw.seq, 'seq', isNumber),
    timestamp: need(raw.timestamp, 'timestamp', isString),
    type: need(raw.type, 'type', isString),
    sourceId: need(raw.sourceId, 'sourceId', isString),
    payload: need(raw.payload, 'payload', isRecord),
  }
  if (!isSyncTimestamp(op.timestamp)) throw new Error(`Invalid SyncOp.timestamp: ${op.timestamp}`)
  for (const key of PAYLOAD_TIMESTAMP_FIELDS) {
    const value = op.payload[key] ?? null
    if (value === null || (typeof value === 'string' && isSyncTimestamp(value))) continue
    throw new Error(`Invalid SyncOp.payload.${key}: ${JSON.stringify(value)}`)
  }
  return op
}

export const parseSyncOps = (raw: readonly unknown[]) => raw.map(parseSyncOp)

/** Where an op stands among all ops of all devices. */
export interface OpStamp {
  timestampMs: number
  deviceId: string
  seq: number
}

export const stampOf = ({ timestamp, deviceId, seq }: SyncOp): OpStamp => ({
  timestampMs: Date.parse(timestamp),
  deviceId,
  seq,
})

/** Device ids compare by code units: a locale's order would differ from device to device. */
export function compareStamps(a: OpStamp, b: OpStamp) {
  if (a.timestampMs !== b.timestampMs) return a.timestampMs - b.timestampMs
  if (a.deviceId !== b.deviceId) return a.deviceId < b.deviceId ? -1 : 1
  return a.seq - b.seq
}

export const stampLess = (a: OpStamp, b: OpStamp) => compareStamps(a, b) < 0
export const stampLessOrEqual = (a: OpStamp, b: OpStamp) => compareStamps(a, b) <= 0
export const stampGreater = (a: OpStamp, b: OpStamp) => compareStamps(a, b) > 0
