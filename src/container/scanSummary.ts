import type { SyncOp } from '../shared/syncOp.ts'

/** What a device says of itself. */
export interface DeviceInfo {
  deviceId: string
  name: string
  platform: string
  appVersion: string
  lastSeenAt: string
  opsThroughSeq: number
  hasCheckpoint: boolean
}

/** One device's log as far as it has arrived. */
export interface DeviceScan {
  deviceId: string
  info: DeviceInfo | null
  chunks: { ops: SyncOp[] }[]
  checkpointOps: SyncOp[]
  /** The end of the part of the log that is here without a hole. */
  throughSeq: number
  hasGap: boolean
}

/** Everything a sync pass read of the container. */
export interface ContainerScan {
  protocolVersion: number | null
  devices: DeviceScan[]
  ops: SyncOp[]
  /** Paths of the chunks that are still on their way. */
  gaps: string[]
  malformed: string[]
}

export interface DeviceScanSummary extends Pick<DeviceScan, 'deviceId' | 'info' | 'throughSeq' | 'hasGap'> {
  chunks: number
  ops: number
  audioFiles: number
}

export interface ContainerScanSummary extends Pick<ContainerScan, 'protocolVersion' | 'gaps' | 'malformed'> {
  devices: DeviceScanSummary[]
  opsTotal: number
}

export const summarizeScan = (
  { protocolVersion, devices, ops, gaps, malformed }: ContainerScan,
  countAudioFiles: (deviceId: string) => number,
): ContainerScanSummary => ({
  protocolVersion,
  devices: devices.map(({ deviceId, info, chunks, checkpointOps, throughSeq, hasGap }) => ({
    deviceId,
    info,
    chunks: chunks.length,
    ops: chunks.reduce((sum, chunk) => sum + chunk.ops.length, checkpointOps.length),
    throughSeq,
    hasGap,
    audioFiles: countAudioFiles(deviceId),
  })),
  opsTotal: ops.length,
  gaps,
  malformed,
})
