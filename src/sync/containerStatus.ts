import { syncDeviceId } from '../container/identity.ts'
import { LibrarySnapshotReader, mergedFromSnapshot } from '../container/librarySnapshot.ts'
import { defaultContainerPath, sharedContainerRoot } from '../container/place.ts'
import type { DeviceScanSummary } from '../container/scanSummary.ts'
import type { WithIndex } from '../database/withIndex.ts'
import { CONTAINER_LIBRARY_SNAPSHOT_PATH } from '../filesystem/paths.ts'
import { readSettings } from '../settings/settings.ts'
import type {
  ContainerPassError,
  ContainerPassRecord,
  ContainerPeerStatus,
  ContainerStatus,
  PassProgressState,
  SyncProgress,
  SyncTrigger,
} from '../shared/containerSync.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { finiteNumber } from '../shared/finiteNumber.ts'
import { textOr } from '../shared/textOr.ts'
import { tallyAudio } from './tallyAudio.ts'

// Of this process alone: what an earlier one knew may be true of a folder that's gone by now.
let lastPass: ContainerPassRecord | null = null
let lastError: ContainerPassError | null = null
let progress: PassProgressState | null = null

export function recordContainerError(trigger: SyncTrigger, error: unknown) {
  lastError = { at: new Date().toISOString(), trigger, message: errorMessage(error) }
}

export function recordContainerPass(pass: ContainerPassRecord) {
  lastPass = pass
  lastError = null
  // Publishing may fail pass after pass, and what was changed here would never reach the phone.
  if (pass.publishError !== null) {
    recordContainerError(pass.trigger, `The other devices could not be told everything: ${pass.publishError}`)
  }
}

/** Of the pass in hand; null when none is. */
export function recordSyncProgress(state: PassProgressState | null) {
  progress = state
}

export const readSyncProgress = (): SyncProgress => ({ progress, lastPass, lastError })

const snapshots = new LibrarySnapshotReader(CONTAINER_LIBRARY_SNAPSHOT_PATH)

/** What a device says of itself may be anything. */
const peerOf = ({
  deviceId,
  info,
  chunks,
  ops,
  throughSeq,
  hasGap,
  audioFiles,
}: DeviceScanSummary): ContainerPeerStatus => ({
  deviceId,
  name: textOr(info?.name, null),
  platform: textOr(info?.platform, null),
  appVersion: textOr(info?.appVersion, null),
  lastSeenAt: textOr(info?.lastSeenAt, null),
  chunks,
  ops,
  appliedThroughSeq: throughSeq,
  claimsThroughSeq: finiteNumber(info?.opsThroughSeq) ?? null,
  hasGap,
  audioFiles,
})

/** What the last pass found in that folder. The folder itself isn't read: iCloud can take minutes to deliver a file. */
function detailOf(root: string | null, withIndex: WithIndex) {
  const snapshot = root === null ? null : snapshots.readFor(root)
  const records = snapshot ? [...mergedFromSnapshot(snapshot).values()] : []
  const { found, missing } = withIndex((index) => tallyAudio(index, root ?? '', records))
  const { opsTotal: total = 0, gaps = [], malformed = [] } = snapshot?.summary ?? {}
  return {
    resolvedPath: root,
    readAt: snapshot?.writtenAt ?? null,
    protocolVersion: snapshot?.summary.protocolVersion ?? null,
    peers: snapshot?.summary.devices.map(peerOf) ?? [],
    ops: { total, gaps, malformed },
    recordings: { merged: records.length, visible: found + missing, withAudio: found },
  }
}

export function buildContainerStatus(withIndex: WithIndex): ContainerStatus {
  const settings = readSettings()
  const { syncContainerPath } = settings
  const enabled = settings.syncContainerEnabled !== false
  const root = sharedContainerRoot(settings)
  const missing = syncContainerPath ? 'missing' : 'unset'
  return {
    enabled,
    configuredPath: syncContainerPath ?? null,
    defaultPath: defaultContainerPath(),
    selfDeviceId: syncDeviceId(),
    ...readSyncProgress(),
    availability: !enabled ? 'disabled' : root === null ? missing : 'available',
    ...detailOf(root, withIndex),
  }
}
