import { join } from 'node:path'
import { firstSeqFromName } from '../container/paths.ts'
import { ContainerReader } from '../container/reader.ts'
import { listNdjson } from '../container/scan.ts'
import type { SyncOp } from '../shared/syncOp.ts'

export interface OwnLogEnd {
  /** No op has a higher number, whether it can be read now or not. */
  throughSeq: number
  /** Those of the last chunk at least. */
  ops: SyncOp[]
}

/**
 * The end of what a device has published; with the number of an op that may be in it, all from that one on. iCloud may have
 * taken any of it off this disk again, so the chunks' names and the device's own record count as well. Throws when they
 * leave the end in doubt: an op must never get the number of another.
 */
export function readOwnLogEnd(root: string, deviceId: string, fromSeq: number | null = null): OwnLogEnd {
  const reader = new ContainerReader(root)
  const { paths } = reader
  const folder = paths.deviceOpsDir(deviceId)
  const chunks = listNdjson(folder).map((name) => ({ name, firstSeq: firstSeqFromName(name) }))
  const numbered = chunks.flatMap(({ name, firstSeq }) => (firstSeq === null ? [] : [{ name, firstSeq }]))
  const info = reader.readRecord(paths.relativeFromRoot(paths.deviceInfo(deviceId)))
  const recordedSeq = Number.isSafeInteger(info?.opsThroughSeq) ? Number(info?.opsThroughSeq) : 0

  const opsOf = (name: string) => {
    const { status, ops, malformed } = reader.readNdjsonChunk(paths.relativeFromRoot(join(folder, name)))
    return status === 'ready' && !malformed.length && ops.length ? ops : null
  }
  const copies = chunks.filter(({ firstSeq }) => firstSeq === null).flatMap(({ name }) => opsOf(name) ?? [])
  const start = numbered.findLastIndex(({ firstSeq }) => firstSeq <= (fromSeq ?? Number.POSITIVE_INFINITY))
  const ops = numbered.slice(Math.max(start, 0)).flatMap(({ name, firstSeq }) => {
    const read = opsOf(name)
    if (!read && (fromSeq !== null || recordedSeq < firstSeq))
      throw new Error(`The end of this Mac's own log isn't here: ${name}`)
    return read ?? []
  })
  const all = [...copies, ...ops]
  // A chunk holds at least the op it's named after, so the next one can't get its name.
  const namedSeq = numbered.at(-1)?.firstSeq ?? 0
  return {
    throughSeq: all.reduce((max, { seq }) => Math.max(max, seq), Math.max(recordedSeq, namedSeq)),
    ops: all,
  }
}

export const readOwnLogThroughSeq = (root: string, deviceId: string) =>
  readOwnLogEnd(root, deviceId).throughSeq
