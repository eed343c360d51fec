import { existsSync } from 'node:fs'
import {
  type ContainerLibrarySnapshot,
  LibrarySnapshotReader,
  mergedFromSnapshot,
} from '../../container/librarySnapshot.ts'
import { isVisibleMerged, type MergedRecording } from '../../container/mergedRecording.ts'
import {
  audioFinder,
  containerAudioRelativePath,
  hasAudio,
  resolveAudioPreferLocal,
} from '../../container/place.ts'
import type { ContainerScanSummary, DeviceScanSummary } from '../../container/scanSummary.ts'
import { CONTAINER_LIBRARY_SNAPSHOT_PATH } from '../../filesystem/paths.ts'
import { isRecord } from '../../shared/isRecord.ts'
import { isAppOwnedSourceId } from '../../shared/sourceIds.ts'
import { folderInspection, type VoiceMemoRecord, type VoiceMemoSource } from '../../voice-memos/types.ts'
import { newestFirst } from '../newestFirst.ts'

export const CONTAINER_DEVICE_ID = 'container'

export interface ContainerLibraryView {
  summary: ContainerScanSummary | null
  writtenAt: string | null
  merged: ReadonlyMap<string, MergedRecording>
}

interface Reading {
  snapshot: ContainerLibrarySnapshot | null
  view: ContainerLibraryView
  /** What a listing shows, newest first. */
  listed: MergedRecording[]
}

/** The recording behind a merged one, as every source lists its own. */
export const mergedToRecord = (
  merged: MergedRecording,
  resolvedAudioPath: string | null,
): VoiceMemoRecord => ({
  sourceId: merged.sourceId,
  deviceId: CONTAINER_DEVICE_ID,
  title: merged.originalTitle,
  recordedAt: merged.recordedAt,
  durationSeconds: merged.durationSeconds,
  originalRelativePath: containerAudioRelativePath(merged.createdByDeviceId, merged.sourceId),
  resolvedBackupPath: resolvedAudioPath,
  fileSizeBytes: merged.fileSizeBytes,
  deleted: false,
  rawMetadata: {
    ...(isRecord(merged.capture) && merged.capture),
    ...(merged.createdByDeviceId !== null && { syncDeviceId: merged.createdByDeviceId }),
    ...(merged.deviceUdid !== null && { deviceUdid: merged.deviceUdid }),
  },
})

/**
 * An archived recording stays listed as every other source lists it: the index knows that it's in the Archive, and only from
 * there can the user take it back.
 */
const isListed = (merged: MergedRecording) =>
  isVisibleMerged(merged) ||
  (merged.hasCreated && merged.sourceAvailable.value && merged.state.value === 'trashed')

/**
 * This Mac's own takes and clips are in the container only on their way to the phone. Once the file here is in the Trash, the
 * published copy must not stand in for it.
 */
const isOwnTrack = ({ sourceId, createdByDeviceId }: MergedRecording, selfDeviceId: string | null) =>
  selfDeviceId !== null && createdByDeviceId === selfDeviceId && isAppOwnedSourceId(sourceId)

const deviceNote = ({ deviceId, info, chunks, throughSeq, hasGap }: DeviceScanSummary) =>
  `[${deviceId}] ${info ? `${info.name} (${info.platform})` : 'unknown device'}: ${chunks} chunk(s), ` +
  `applied through seq ${throughSeq}${hasGap ? ', downloading' : ''}`

/**
 * Recordings that this Mac knows from the folder it shares with the phone: above all the phone's own. It lists
 * what the last sync pass read and touches no file of the container but audio.
 */
export class ContainerSource implements VoiceMemoSource {
  /** Null while there is none, or it isn't to be read: what came from the last one stays in the library. */
  readonly root: string | null
  /** Tells this Mac's id, which a sync pass may change. */
  readonly #syncDeviceId: () => string | null
  readonly #snapshots: LibrarySnapshotReader
  #reading: Reading | null = null

  constructor(
    root: string | null,
    {
      syncDeviceId = () => null,
      snapshotPath = CONTAINER_LIBRARY_SNAPSHOT_PATH,
    }: { syncDeviceId?: () => string | null; snapshotPath?: string } = {},
  ) {
    this.root = root
    this.#syncDeviceId = syncDeviceId
    this.#snapshots = new LibrarySnapshotReader(snapshotPath)
  }

  library(): ContainerLibraryView {
    return this.#read().view
  }

  invalidate() {
    this.#snapshots.invalidate()
    this.#reading = null
  }

  mergedRecording(sourceId: string) {
    return this.library().merged.get(sourceId) ?? null
  }

  async inspect() {
    if (this.root === null || !existsSync(this.root)) {
      const notes = [
        this.root === null ? 'No sync container in use.' : `Sync container missing: ${this.root}`,
      ]
      return folderInspection(this.root, { ok: false, voiceMemoRecordCount: null, notes })
    }
    const { summary, writtenAt, merged } = this.library()
    const notes = [`Sync container at ${this.root}`]
    if (!summary) {
      notes.push('Not read yet: no sync pass has run over this folder.')
      return folderInspection(this.root, { ok: true, voiceMemoRecordCount: 0, notes })
    }
    const { protocolVersion, devices, gaps, malformed } = summary
    const visible = [...merged.values()].filter(isVisibleMerged).length
    notes.push(
      `Read at ${writtenAt ?? '?'} by the last sync pass.`,
      `protocol v${protocolVersion ?? '?'}, ${devices.length} peer device(s).`,
      ...devices.map(deviceNote),
      `${visible} visible recording(s) from ${merged.size} merged.`,
      ...(gaps.length ? [`${gaps.length} chunk(s) still downloading from iCloud.`] : []),
      ...malformed.map((problem) => `Malformed op: ${problem}`),
    )
    return folderInspection(this.root, { ok: true, voiceMemoRecordCount: visible, notes })
  }

  async listRecordings({ limit }: { limit?: number } = {}) {
    const findAudio = audioFinder(this.root)
    return this.#read()
      .listed.slice(0, limit)
      .map((merged) => mergedToRecord(merged, findAudio(merged.createdByDeviceId, merged.sourceId)))
  }

  async resolveAudio({ sourceId, resolvedBackupPath, rawMetadata }: VoiceMemoRecord) {
    if (resolvedBackupPath !== null && hasAudio(resolvedBackupPath)) return resolvedBackupPath
    const owner = rawMetadata.syncDeviceId
    return resolveAudioPreferLocal(this.root, typeof owner === 'string' ? owner : null, sourceId)
  }

  #read(): Reading {
    const snapshot = this.root === null ? this.#snapshots.read() : this.#snapshots.readFor(this.root)
    if (this.#reading?.snapshot === snapshot) return this.#reading
    const merged = snapshot ? mergedFromSnapshot(snapshot) : new Map<string, MergedRecording>()
    const selfDeviceId = this.#syncDeviceId()
    this.#reading = {
      snapshot,
      view: { summary: snapshot?.summary ?? null, writtenAt: snapshot?.writtenAt ?? null, merged },
      listed: [...merged.values()]
        .filter((record) => isListed(record) && !isOwnTrack(record, selfDeviceId))
        .sort(newestFirst),
    }
    return this.#reading
  }
}
