import { randomUUID } from 'node:crypto'
import { fileStamp, readJsonFile, replaceFile } from '../filesystem/jsonFile.ts'
import { isRecord } from '../shared/isRecord.ts'
import {
  type MergedRecording,
  type MergedRegisters,
  newMergedRecording,
  type TagRegister,
} from './mergedRecording.ts'
import type { ContainerScanSummary } from './scanSummary.ts'

export const LIBRARY_SNAPSHOT_VERSION = 1

/** A record as the file holds it: the registers in one object, the tags as a list of pairs. */
export type SerializedMergedRecording = Omit<MergedRecording, keyof MergedRegisters | 'tags'> & {
  registers: MergedRegisters
  tags: [string, TagRegister][]
}

/**
 * What the last sync pass read of the container. The container lies in iCloud, where each file can take seconds
 * to read, so the app itself only ever reads this.
 */
export interface ContainerLibrarySnapshot {
  version: typeof LIBRARY_SNAPSHOT_VERSION
  writtenAt: string
  /** The folder that was read. Of any other folder this says nothing. */
  root: string
  syncDeviceId: string | null
  summary: ContainerScanSummary
  /** All of them; readers decide what is visible. */
  records: SerializedMergedRecording[]
  /** While the records are those of a restored profile, what the pass really read. The next one writes the file anew. */
  lastRead?: SerializedMergedRecording[] | null
}

/** Whatever isn't a fact of the creation or a tag is a register, so a new one can't be forgotten here. */
export function serializeMergedRecording(merged: MergedRecording): SerializedMergedRecording {
  const { sourceId, hasCreated, recordedAt, durationSeconds, fileSizeBytes, ...rest } = merged
  const { deviceUdid, createdByDeviceId, capture, originalTitle, tags, ...registers } = rest
  return {
    sourceId,
    hasCreated,
    recordedAt,
    durationSeconds,
    fileSizeBytes,
    deviceUdid,
    createdByDeviceId,
    capture,
    originalTitle,
    registers,
    tags: [...tags],
  }
}

/** A register that an older build didn't know yet reads as never written. */
export const deserializeMergedRecording = ({
  registers,
  tags,
  ...facts
}: SerializedMergedRecording): MergedRecording => ({
  ...newMergedRecording(facts.sourceId),
  ...facts,
  ...registers,
  tags: new Map(tags),
})

export const mergedFromSnapshot = ({ records }: Pick<ContainerLibrarySnapshot, 'records'>) =>
  new Map(records.map((record) => [record.sourceId, deserializeMergedRecording(record)]))

/** As if no pass had brought it here yet: whatever the devices say of it is news to the next one. */
export const asNeverRead = ({
  registers,
  ...record
}: SerializedMergedRecording): SerializedMergedRecording => ({
  ...record,
  registers: Object.fromEntries(
    Object.entries(registers).map(([name, register]) => [name, { ...register, stamp: null }]),
  ) as unknown as MergedRegisters,
})

export const buildLibrarySnapshot = ({
  root,
  syncDeviceId,
  summary,
  merged,
}: Pick<ContainerLibrarySnapshot, 'root' | 'syncDeviceId' | 'summary'> & {
  merged: Iterable<MergedRecording>
}): ContainerLibrarySnapshot => ({
  version: LIBRARY_SNAPSHOT_VERSION,
  writtenAt: new Date().toISOString(),
  root,
  syncDeviceId,
  summary,
  records: Array.from(merged, serializeMergedRecording),
})

export const writeLibrarySnapshot = (path: string, snapshot: ContainerLibrarySnapshot) =>
  replaceFile(path, JSON.stringify(snapshot), { temporary: `${path}.tmp-${randomUUID()}` })

const isSnapshot = (value: unknown): value is ContainerLibrarySnapshot =>
  isRecord(value) &&
  value.version === LIBRARY_SNAPSHOT_VERSION &&
  typeof value.root === 'string' &&
  Array.isArray(value.records) &&
  isRecord(value.summary)

/** The snapshot of whichever folder it was made of, or null. */
export function readLibrarySnapshot(path: string) {
  const value = readJsonFile(path)
  return isSnapshot(value) ? value : null
}

/** What the pass read that wrote a snapshot, also where a profile was restored since. */
export const lastReadOf = ({ lastRead, records }: ContainerLibrarySnapshot) => lastRead ?? records

/** What the devices agreed on when the snapshot was written; nothing without one. */
export function readAgreed(path: string): ReadonlyMap<string, MergedRecording> {
  const snapshot = readLibrarySnapshot(path)
  return snapshot ? mergedFromSnapshot({ records: lastReadOf(snapshot) }) : new Map()
}

function snapshotFileKey(path: string) {
  try {
    return fileStamp(path)
  } catch {
    return null
  }
}

/** Answers the same object until the file changes, so callers can keep what they derive from it. */
export class LibrarySnapshotReader {
  readonly #path: string
  #cache: { key: string; snapshot: ContainerLibrarySnapshot | null } | null = null

  constructor(path: string) {
    this.#path = path
  }

  read() {
    const key = snapshotFileKey(this.#path)
    if (key === null) this.#cache = null
    else if (this.#cache?.key !== key) this.#cache = { key, snapshot: readLibrarySnapshot(this.#path) }
    return this.#cache?.snapshot ?? null
  }

  readFor(root: string) {
    const snapshot = this.read()
    return snapshot?.root === root ? snapshot : null
  }

  invalidate() {
    this.#cache = null
  }
}
