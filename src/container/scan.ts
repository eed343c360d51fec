import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { namesIn } from '../filesystem/namesIn.ts'
import { isPlainSegment } from '../shared/sourceIds.ts'
import type { SyncOp } from '../shared/syncOp.ts'
import type { ContainerPaths, DeviceInfo } from './paths.ts'
import { ContainerReader, nameBehindPlaceholder } from './reader.ts'

export interface ChunkScan {
  relativePath: string
  ops: SyncOp[]
  complete: boolean
}

/** One device's log as far as it has arrived. */
export interface DeviceScan {
  deviceId: string
  info: DeviceInfo | null
  chunks: ChunkScan[]
  checkpointOps: SyncOp[]
  /** The end of the part of the log that is here without a hole. */
  throughSeq: number
  hasGap: boolean
}

/** Everything a sync pass read of the container. */
export interface ContainerScan {
  root: string
  protocolVersion: number | null
  devices: DeviceScan[]
  ops: SyncOp[]
  /** Paths of the chunks that are still on their way, those of checkpoints as well. */
  gaps: string[]
  /** Some of them are here by all looks, and yet can't be read, as while the Mac is offline. Nothing will show when they can. */
  hasUnreadable: boolean
  malformed: string[]
}

export interface ScanProgress {
  filesRead: number
  filesTotal: number
}

/** A name that a path can't be made of is no device's: none of ours gave it. */
export function listDeviceIds(root: string) {
  try {
    return readdirSync(join(root, 'devices'), { withFileTypes: true })
      .filter((entry) => entry.isDirectory() && !entry.name.startsWith('.') && isPlainSegment(entry.name))
      .map(({ name }) => name)
      .sort()
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return []
    // The user would be told that no device has published, when it's this Mac that may not look.
    throw error
  }
}

/** The chunks of a folder in the order of their ops, also those of which only iCloud's placeholder is here. */
export function listNdjson(folder: string) {
  const names = (namesIn(folder) ?? []).map(nameBehindPlaceholder)
  return [...new Set(names)].filter((name) => name.endsWith('.ndjson') && !name.startsWith('.')).sort()
}

/** Paths from the container's root. */
function listDeviceFiles(paths: ContainerPaths, deviceId: string) {
  const chunksIn = (folder: string) =>
    listNdjson(folder).map((name) => paths.relativeFromRoot(join(folder, name)))
  return {
    deviceId,
    checkpointFiles: chunksIn(paths.deviceCheckpointDir(deviceId)),
    opsFiles: chunksIn(paths.deviceOpsDir(deviceId)),
  }
}

/** How far a log is here without a hole. What lies behind a hole counts, but nobody may say that it's all there. */
function completePrefix(chunks: readonly ChunkScan[]) {
  const firstGap = chunks.findIndex(({ complete }) => !complete)
  const hasGap = firstGap >= 0
  const prefix = hasGap ? chunks.slice(0, firstGap) : chunks
  return { throughSeq: prefix.reduce((max, { ops }) => Math.max(max, ops.at(-1)?.seq ?? 0), 0), hasGap }
}

/**
 * Reads every device's ops. A file that iCloud has yet to deliver can hold the reader up until it arrives, so this runs in
 * a sync pass and nowhere else.
 */
export function scanContainer(
  root: string,
  { onProgress }: { onProgress?: (progress: ScanProgress) => void } = {},
): ContainerScan {
  const reader = new ContainerReader(root)
  const { paths } = reader
  // Listed before any is read, so that the total stands from the start.
  const files = listDeviceIds(root).map((deviceId) => listDeviceFiles(paths, deviceId))
  const filesTotal = files.flatMap((device) => [device.checkpointFiles, device.opsFiles]).flat().length
  let filesRead = 0
  const report = () => onProgress?.({ filesRead, filesTotal })
  const gaps: string[] = []
  const malformed: string[] = []
  let hasUnreadable = false

  function scanChunk(relativePath: string): ChunkScan {
    const chunk = reader.readNdjsonChunk(relativePath)
    for (const message of chunk.malformed) malformed.push(`${relativePath}: ${message}`)
    if (chunk.status === 'missing') hasUnreadable = true
    const complete = chunk.status === 'ready'
    if (!complete) gaps.push(relativePath)
    filesRead++
    report()
    return { relativePath, ops: chunk.ops, complete }
  }

  report()
  const devices = files.map(({ deviceId, checkpointFiles, opsFiles }): DeviceScan => {
    const info = reader.readRecord(paths.relativeFromRoot(paths.deviceInfo(deviceId))) as DeviceInfo | null
    const checkpointOps = checkpointFiles.flatMap((path) => scanChunk(path).ops)
    const chunks = opsFiles.map(scanChunk)
    return { deviceId, info, chunks, checkpointOps, ...completePrefix(chunks) }
  })
  const { protocolVersion } = reader.readRecord(paths.relativeFromRoot(paths.manifest())) ?? {}
  return {
    root,
    protocolVersion: typeof protocolVersion === 'number' ? protocolVersion : null,
    devices,
    ops: devices.flatMap(({ checkpointOps, chunks }) => [
      ...checkpointOps,
      ...chunks.flatMap(({ ops }) => ops),
    ]),
    gaps,
    hasUnreadable,
    malformed,
  }
}
