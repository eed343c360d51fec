/** Why a pass over the folder shared with the phone runs. */
export type SyncTrigger = 'manual' | 'settings' | 'container_change' | 'startup' | 'safety_poll'

export interface CopyProgress {
  filesDone: number
  filesTotal: number
  bytesDone: number
  bytesTotal: number
}

/** How far the pass in hand is. It counts what the phase reads or copies; phases that do neither stay at 0. */
export interface PassProgressState extends CopyProgress {
  trigger: SyncTrigger
  startedAt: string
  phase: 'starting' | 'reading' | 'merging' | 'writing' | 'copying' | 'finishing'
  /** Null until they are counted. */
  recordings: number | null
}

/** How much of what the devices agree on a pass stored here. What was here already counts as written. */
export interface IngestCounts {
  examined: number
  transcriptsWritten: number
  titlesWritten: number
  labelsWritten: number
  analysesWritten: number
  statesWritten: number
}

/** What one pass did. Nothing is added up over passes. */
export interface ContainerPassRecord extends IngestCounts {
  at: string
  trigger: SyncTrigger
  durationMs: number
  /** Null when there was no folder; all counts are 0 then. */
  root: string | null
  /** Devices that publish into the folder, this Mac among them. */
  peers: number
  opsRead: number
  /** Pieces of logs that are still on their way. */
  gaps: number
  malformed: number
  audioFound: number
  audioMissing: number
  audioCopied: number
  audioCopyOwed: number
  preservedLocalEdits: number
  withheldUntrustedTitles: number
  tombstonedMacRecords: number
  /** Why the other devices weren't told everything, which costs the rest of the pass nothing; null when they were. */
  publishError: string | null
}

export interface ContainerPassError {
  at: string
  trigger: SyncTrigger
  message: string
}

/** The answer of GET `/api/sync/progress`. */
export interface SyncProgress {
  progress: PassProgressState | null
  lastPass: ContainerPassRecord | null
  /** Null again once a pass has gone well, what it had to tell included. */
  lastError: ContainerPassError | null
}

/** A device that publishes into the folder. */
export interface ContainerPeerStatus {
  deviceId: string
  name: string | null
  platform: string | null
  appVersion: string | null
  lastSeenAt: string | null
  chunks: number
  ops: number
  appliedThroughSeq: number
  /** As far as the device says it wrote. */
  claimsThroughSeq: number | null
  hasGap: boolean
  audioFiles: number
}

/** The answer of GET `/api/sync/container`: tells apart no folder, a folder without other devices, and devices that brought nothing. */
export interface ContainerStatus extends SyncProgress {
  enabled: boolean
  configuredPath: string | null
  /** Empty in a product that shares no folder until one is chosen. */
  defaultPath: string
  selfDeviceId: string
  availability: 'disabled' | 'unset' | 'missing' | 'available'
  resolvedPath: string | null
  /** When the last pass over this folder ended; null before the first. */
  readAt: string | null
  protocolVersion: number | null
  peers: ContainerPeerStatus[]
  ops: { total: number; gaps: string[]; malformed: string[] }
  recordings: { merged: number; visible: number; withAudio: number }
}
