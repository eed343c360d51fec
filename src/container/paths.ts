import { join, relative, sep } from 'node:path'
import { fileStemForSourceId, isPlainSegment } from '../shared/sourceIds.ts'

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

/** What stands beside a recording's audio. */
export interface AudioSidecar {
  sourceId: string
  ownerDeviceId: string
  suppliedAt: string
  /** A file of another size hasn't arrived as a whole yet. */
  sizeBytes: number
  /** False: there is no other copy, so nobody may drop this one. */
  evictable: boolean
}

/** Padded, so that names sort as their numbers do. */
export function formatSeq16(seq: number) {
  if (!Number.isSafeInteger(seq) || seq < 0) throw new Error(`Invalid seq for seq16: ${seq}`)
  return String(seq).padStart(16, '0')
}

/** The number of a chunk's first op. Null for a name that iCloud made, as for the second of two files with the same one. */
export function firstSeqFromName(name: string) {
  const digits = /^(\d+)\.ndjson$/.exec(name)?.[1]
  const seq = digits === undefined ? Number.NaN : Number(digits)
  return Number.isSafeInteger(seq) ? seq : null
}

/** Other devices choose their ids and those of their recordings, and none may lead out of its folder. */
function plain(id: string) {
  if (!isPlainSegment(id)) throw new Error(`No file can be named after ${JSON.stringify(id)}`)
  return id
}

const stemOf = (sourceId: string) => plain(fileStemForSourceId(sourceId))

export const audioFileName = (sourceId: string) => `${stemOf(sourceId)}.m4a`

/**
 * The folder that this Mac and the phone share. Each device reads all of it and writes only below its own id, so no file
 * ever has two writers.
 */
export class ContainerPaths {
  readonly root: string

  constructor(root: string) {
    this.root = root
  }

  relativeFromRoot(absolutePath: string) {
    return relative(this.root, absolutePath).replaceAll(sep, '/')
  }

  manifest() {
    return join(this.root, 'manifest.json')
  }

  deviceDir(deviceId: string) {
    return join(this.root, 'devices', plain(deviceId))
  }
  deviceInfo(deviceId: string) {
    return join(this.deviceDir(deviceId), 'info.json')
  }
  deviceOpsDir(deviceId: string) {
    return join(this.deviceDir(deviceId), 'ops')
  }
  deviceOpChunk(deviceId: string, firstSeq: number) {
    return join(this.deviceOpsDir(deviceId), `${formatSeq16(firstSeq)}.ndjson`)
  }
  deviceCheckpointDir(deviceId: string) {
    return join(this.deviceDir(deviceId), 'checkpoint')
  }
  deviceCheckpointChunk(deviceId: string, name: string) {
    return join(this.deviceCheckpointDir(deviceId), plain(name))
  }

  audioDir(deviceId: string) {
    return join(this.root, 'audio', plain(deviceId))
  }
  audioFile(deviceId: string, sourceId: string) {
    return join(this.audioDir(deviceId), audioFileName(sourceId))
  }
  audioMeta(deviceId: string, sourceId: string) {
    return join(this.audioDir(deviceId), `${stemOf(sourceId)}.meta.json`)
  }

  requestsDir(deviceId: string) {
    return join(this.root, 'requests', plain(deviceId))
  }
  requestFile(deviceId: string, sourceId: string) {
    return join(this.requestsDir(deviceId), `${stemOf(sourceId)}.json`)
  }
}
