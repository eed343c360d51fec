/*
 * Boils a container scan down to counts, leaving the ops themselves behind. Audio files aren't
 * part of a scan, so the caller passes in a function that counts them per device.
 */
import type { ContainerScan, DeviceScan } from './scan.ts'

export interface DeviceScanSummary extends Pick<DeviceScan, 'deviceId' | 'info' | 'throughSeq' | 'hasGap'> {
  chunks: number
  /**
   * Those of the checkpoint and of the chunks behind a gap included, so it can exceed what
   * throughSeq covers.
   */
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
