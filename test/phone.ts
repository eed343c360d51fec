import type { Random } from '../scripts/sample-library/random.ts'
import { buildCheckpoint } from '../src/container/checkpoint.ts'
import { merge } from '../src/container/merge.ts'
import { type AudioSidecar, ContainerPaths, type DeviceInfo } from '../src/container/paths.ts'
import { jsonText } from '../src/filesystem/jsonFile.ts'
import { parseChunk, serializeChunk } from '../src/shared/syncChunk.ts'
import { formatSyncTimestamp, type SyncOp, stampOf } from '../src/shared/syncOp.ts'
import type { Cloud } from './iCloudFolder.ts'

const paths = new ContainerPaths('/')

interface PhoneOptions {
  cloud: Cloud
  random: Random
  deviceId?: string
  /** In milliseconds; a phone's clock may be wrong. */
  now?: () => number
}

/** Does its side of the exchange with a Mac: keeps a log of its own, reads those of the others, and merges them all. */
export class Phone {
  readonly deviceId: string
  readonly #cloud: Cloud
  readonly #random: Random
  readonly #now: () => number
  readonly #ops = new Map<string, SyncOp>()
  readonly #log: SyncOp[] = []
  readonly #files: Cloud = new Map()
  #publishedThrough = 0
  #lastStamp = 0

  constructor({ cloud, random, deviceId = 'phone:1', now = Date.now }: PhoneOptions) {
    this.deviceId = deviceId
    this.#cloud = cloud
    this.#random = random
    this.#now = now
    this.#put('/manifest.json', jsonText({ protocolVersion: 1 }))
  }

  library() {
    return merge(this.#ops.values())
  }

  /** All that it has read and written. */
  get ops(): Iterable<SyncOp> {
    return this.#ops.values()
  }

  /** Changes something, of which the others learn at the next exchange. */
  write(sourceId: string, type: string, payload: Record<string, unknown> = {}) {
    const { deviceId } = this
    const seq = this.#log.length + 1
    this.#lastStamp = Math.max(this.#now(), this.#lastStamp + 1)
    const timestamp = formatSyncTimestamp(new Date(this.#lastStamp))
    const op: SyncOp = { id: `${deviceId}:${seq}`, deviceId, seq, timestamp, type, sourceId, payload }
    this.#log.push(op)
    this.#ops.set(op.id, op)
  }

  /** The only copy of its sound lies in the shared folder. */
  record(sourceId: string, sound: Buffer, facts: Record<string, unknown> = {}) {
    const sidecar: AudioSidecar = {
      sourceId,
      ownerDeviceId: this.deviceId,
      suppliedAt: this.#time(),
      sizeBytes: sound.length,
      evictable: false,
    }
    this.#put(paths.audioFile(this.deviceId, sourceId), sound)
    this.#put(paths.audioMeta(this.deviceId, sourceId), jsonText(sidecar))
    this.write(sourceId, 'recording.created', {
      recordedAt: this.#time(),
      durationSeconds: null,
      fileSizeBytes: sound.length,
      deviceUdid: this.deviceId,
      capture: null,
      ...facts,
    })
  }

  /** Asks the Mac to work on one of its recordings next. */
  ask(sourceId: string) {
    const request = { sourceId, requestedAt: this.#time() }
    this.#put(paths.requestFile(this.deviceId, sourceId), jsonText(request))
  }

  /** Sends what it changed, and reads most of what the others sent, or `everything`. */
  exchange({ everything = false } = {}) {
    this.#publish()
    for (const [path, data] of this.#cloud) {
      const isOthersLog = /^devices\/.*\.ndjson$/.test(path) && !path.includes(`/${this.deviceId}/`)
      if (isOthersLog && (everything || this.#random() < 0.7)) this.#read(data.toString('utf8'))
    }
  }

  /** The shared folder was emptied, and is to hold again what this device had written there. */
  putBack() {
    for (const [path, data] of this.#files) this.#cloud.set(path, data)
  }

  #publish() {
    const owed = this.#log.slice(this.#publishedThrough)
    const [first] = owed
    if (!first) return
    this.#put(paths.deviceOpChunk(this.deviceId, first.seq), serializeChunk(owed))
    this.#publishedThrough = this.#log.length
    const hasCheckpoint = this.#random() < 0.3
    if (hasCheckpoint) {
      const checkpoint = buildCheckpoint([...this.#ops.values()], this.deviceId, first.seq)
      const name = paths.deviceCheckpointChunk(this.deviceId, 'log.ndjson')
      this.#put(name, serializeChunk(checkpoint))
    }
    const info: DeviceInfo = {
      deviceId: this.deviceId,
      name: 'Phone',
      platform: 'ios',
      appVersion: '1.0.0',
      lastSeenAt: this.#time(),
      opsThroughSeq: this.#publishedThrough,
      hasCheckpoint,
    }
    this.#put(paths.deviceInfo(this.deviceId), jsonText(info))
  }

  #read(chunk: string) {
    for (const op of parseChunk(chunk).ops) {
      const known = this.#ops.get(op.id)
      if (known && serializeChunk([known]) !== serializeChunk([op]))
        throw new Error(`Two ops are called ${op.id}`)
      this.#ops.set(op.id, op)
      this.#lastStamp = Math.max(this.#lastStamp, stampOf(op).timestampMs)
    }
  }

  #time() {
    return formatSyncTimestamp(new Date(this.#now()))
  }

  #put(path: string, data: string | Buffer) {
    const file = paths.relativeFromRoot(path)
    this.#files.set(file, Buffer.from(data))
    this.#cloud.set(file, Buffer.from(data))
  }
}
