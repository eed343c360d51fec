import { join } from 'node:path'
import { appVersion } from '../app/buildInfo.ts'
import { type DeviceInfo, firstSeqFromName } from '../container/paths.ts'
import { ContainerReader } from '../container/reader.ts'
import { listNdjson } from '../container/scan.ts'
import { ContainerWriter } from '../container/writer.ts'
import { jsonText, readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { isRecord } from '../shared/isRecord.ts'
import type { SyncOp } from '../shared/syncOp.ts'

/** Beside the identity and not in the cache: whoever starts over goes on with the same log. */
export const LOG_END_PATH = join(WORKBENCH_HOME, 'sync-log-end.json')

function seqIn(record: unknown) {
  const seq = isRecord(record) ? record.opsThroughSeq : null
  return Number.isSafeInteger(seq) ? Number(seq) : 0
}

/** The highest number that was ever given here; 0 before the first. */
export const readRememberedEnd = () => seqIn(readJsonFile(LOG_END_PATH))

/** For the time after signing in to iCloud, when the folder looks as if this Mac had never published anything. */
export function rememberLogEnd(opsThroughSeq: number) {
  if (opsThroughSeq > readRememberedEnd()) replaceJsonFile(LOG_END_PATH, { opsThroughSeq })
}

export interface OwnLogEnd {
  /** No op has a higher number, whether it can be read now or not. */
  throughSeq: number
  /** Those of the last chunk at least. */
  ops: SyncOp[]
}

/**
 * The end of what a device has published, and all from the op of one number on if that's in it. iCloud may have taken any of
 * it off this disk again, so the chunks' names, the device's own record and what is remembered here count as well. Throws
 * when they leave in doubt what is there: an op must never get the number of another.
 */
export function readOwnLogEnd(root: string, deviceId: string, fromSeq = Number.POSITIVE_INFINITY): OwnLogEnd {
  const reader = new ContainerReader(root)
  const { paths } = reader
  const folder = paths.deviceOpsDir(deviceId)
  const names = listNdjson(folder)
  const info = reader.readRecord(paths.relativeFromRoot(paths.deviceInfo(deviceId)))
  const recordedSeq = seqIn(info)

  const opsOf = (name: string) => {
    const { status, ops, malformed } = reader.readNdjsonChunk(paths.relativeFromRoot(join(folder, name)))
    return status === 'ready' && !malformed.length && ops.length ? ops : null
  }
  // iCloud gives the second of two files with one name another one.
  const copies = names.filter((name) => firstSeqFromName(name) === null)
  const numbered = names.flatMap((name) => {
    const firstSeq = firstSeqFromName(name)
    return firstSeq === null ? [] : [{ name, firstSeq }]
  })
  const ops = numbered.flatMap(({ name, firstSeq }, at) => {
    const next = numbered[at + 1]
    const recordedEnd = recordedSeq >= firstSeq ? recordedSeq : Number.POSITIVE_INFINITY
    const isAsked = (next ? next.firstSeq - 1 : recordedEnd) >= fromSeq
    if (next && !isAsked) return []
    const read = opsOf(name)
    if (!read && isAsked) throw new Error(`The end of this Mac's own log isn't here: ${name}`)
    return read ?? []
  })
  ops.push(...copies.flatMap((name) => opsOf(name) ?? []))
  // A chunk holds at least the op it's named after, so the next one can't get its name.
  const namedSeq = numbered.at(-1)?.firstSeq ?? 0
  const knownSeq = Math.max(recordedSeq, namedSeq, readRememberedEnd())
  return {
    throughSeq: ops.reduce((max, { seq }) => Math.max(max, seq), knownSeq),
    ops,
  }
}

export const readOwnLogThroughSeq = (root: string, deviceId: string) =>
  readOwnLogEnd(root, deviceId).throughSeq

/** What this Mac says of itself in the folder, once its log is there up to this number. */
export function writeDeviceInfo(root: string, deviceId: string, opsThroughSeq: number) {
  const { paths } = new ContainerReader(root)
  const info: DeviceInfo = {
    deviceId,
    name: 'Mac',
    platform: 'macos',
    appVersion: appVersion(),
    lastSeenAt: new Date().toISOString(),
    opsThroughSeq,
    hasCheckpoint: false,
  }
  const path = paths.relativeFromRoot(paths.deviceInfo(deviceId))
  new ContainerWriter(root, deviceId).writeFile(path, jsonText(info))
}
