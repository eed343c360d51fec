import { syncDeviceId } from '../container/identity.ts'
import { LibrarySnapshotReader, mergedFromSnapshot } from '../container/librarySnapshot.ts'
import { isVisibleMerged } from '../container/merged.ts'
import { audioFinder, defaultContainerPath, resolveContainer } from '../container/place.ts'
import type { DeviceScanSummary } from '../container/scanSummary.ts'
import { CONTAINER_LIBRARY_SNAPSHOT_PATH } from '../filesystem/paths.ts'
import { readSettings } from '../settings/settings.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { ContainerPassRecord, SyncTrigger } from './syncCoordinator.ts'

interface ContainerPassError {
  at: string
  trigger: SyncTrigger
  message: string
}

// Of this process alone: what an earlier one knew may be true of a folder that's gone by now.
let lastPass: ContainerPassRecord | null = null
let lastError: ContainerPassError | null = null

export function recordContainerPass(pass: ContainerPassRecord) {
  lastPass = pass
  lastError = null
}

export function recordContainerError(trigger: SyncTrigger, error: unknown) {
  lastError = { at: new Date().toISOString(), trigger, message: errorMessage(error) }
}

/** How the passes go. No pass tells yet how far it is. */
export const readSyncProgress = () => ({ progress: null, lastPass, lastError })

const snapshots = new LibrarySnapshotReader(CONTAINER_LIBRARY_SNAPSHOT_PATH)

const peerOf = ({ deviceId, info, chunks, ops, throughSeq, hasGap, audioFiles }: DeviceScanSummary) => ({
  deviceId,
  name: info?.name ?? null,
  platform: info?.platform ?? null,
  appVersion: info?.appVersion ?? null,
  lastSeenAt: info?.lastSeenAt ?? null,
  chunks,
  ops,
  appliedThroughSeq: throughSeq,
  /** As far as the device says it wrote. */
  claimsThroughSeq: info?.opsThroughSeq ?? null,
  hasGap,
  audioFiles,
})

/** What the last pass found in that folder. The folder itself isn't read: iCloud can take minutes to deliver a file. */
function detailOf(root: string | null) {
  const snapshot = root === null ? null : snapshots.readFor(root)
  const records = snapshot ? [...mergedFromSnapshot(snapshot).values()] : []
  const visible = records.filter(isVisibleMerged)
  const findAudio = audioFinder(root ?? '')
  const withAudio = visible.filter(({ createdByDeviceId, sourceId }) =>
    findAudio(createdByDeviceId, sourceId),
  )
  const { opsTotal: total = 0, gaps = [], malformed = [] } = snapshot?.summary ?? {}
  return {
    resolvedPath: root,
    readAt: snapshot?.writtenAt ?? null,
    protocolVersion: snapshot?.summary.protocolVersion ?? null,
    peers: snapshot?.summary.devices.map(peerOf) ?? [],
    ops: { total, gaps, malformed },
    recordings: { merged: records.length, visible: visible.length, withAudio: withAudio.length },
  }
}

/** Tells apart no folder, a folder without other devices, and devices that brought nothing. */
export function buildContainerStatus() {
  const { syncContainerEnabled, syncContainerPath } = readSettings()
  const enabled = syncContainerEnabled !== false
  const { root } = enabled ? resolveContainer(syncContainerPath) : { root: null }
  const missing = syncContainerPath ? 'missing' : 'unset'
  return {
    enabled,
    configuredPath: syncContainerPath ?? null,
    defaultPath: defaultContainerPath(),
    selfDeviceId: syncDeviceId(),
    ...readSyncProgress(),
    availability: !enabled ? 'disabled' : root === null ? missing : 'available',
    ...detailOf(root),
  }
}
