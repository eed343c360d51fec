import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { firstSeqFromName } from '../container/paths.ts'
import { ContainerReader } from '../container/reader.ts'
import { listNdjson } from '../container/scan.ts'
import { ContainerWriter } from '../container/writer.ts'
import { replaceFile } from '../filesystem/jsonFile.ts'
import { readChunk } from '../shared/syncChunk.ts'
import type { SyncOp } from '../shared/syncOp.ts'
import { readRememberedEnd, writeDeviceInfo } from './ownLog.ts'
import { listMemories, memoryOf, SYNC_LOGS_DIR } from './rememberedOps.ts'

/** Goes with the copies of the logs. While it's there, whatever they don't hold has been told again. */
const TOLD_AGAIN_PATH = join(SYNC_LOGS_DIR, 'told-again')

export const noteToldAgain = () => replaceFile(TOLD_AGAIN_PATH, '')

/** A device's log in a folder, or in the copies of one, as paths from there. */
const chunksIn = ({ paths }: ContainerReader, deviceId: string) =>
  listNdjson(paths.deviceOpsDir(deviceId))
    .filter((name) => firstSeqFromName(name) !== null)
    .map((name) => paths.relativeFromRoot(join(paths.deviceOpsDir(deviceId), name)))

function readWhole(reader: ContainerReader, path: string) {
  const file = reader.inspect(path)
  if (file.kind !== 'ready') return null
  const { ops, trailingPartial } = readChunk(file.bytes.toString('utf8'))
  return trailingPartial ? null : { bytes: file.bytes, ops }
}

/**
 * Every folder shared with the phone holds this Mac's whole log. One that was emptied, or is another than before, gets back what
 * is missing there, chunk by chunk as it was. Answers the log that the folder then holds; null if it was whole by all looks, or
 * nobody can tell yet. Call it while holding the publisher's lock.
 */
export function putBackOwnLog(root: string, deviceId: string): SyncOp[] | null {
  const folder = new ContainerReader(root)
  const { paths } = folder
  // A chunk of which only iCloud's placeholder is here isn't missing.
  const there = chunksIn(folder, deviceId)
  const missing = listMemories()
    .map((memory) => new ContainerReader(memory))
    .flatMap((copies) => chunksIn(copies, deviceId).map((path) => ({ copies, path })))
    .filter(({ path }) => !there.includes(path))
  const isBegun = there[0] === paths.relativeFromRoot(paths.deviceOpChunk(deviceId, 1))
  const hasInfo = folder.inspect(paths.relativeFromRoot(paths.deviceInfo(deviceId))).kind !== 'missing'
  const isTold = isBegun || existsSync(TOLD_AGAIN_PATH)
  if (!readRememberedEnd() || (isTold && hasInfo && !missing.length)) return null

  const log: SyncOp[] = []
  const copiesFromHere = new ContainerReader(memoryOf(root))
  for (const path of there) {
    const chunk = readWhole(copiesFromHere, path) ?? readWhole(folder, path)
    if (!chunk) return null
    log.push(...chunk.ops)
  }
  const taken = new Set(log.map(({ seq }) => seq))
  const writer = new ContainerWriter(root, deviceId)
  let isRecorded = hasInfo
  for (const { copies, path } of missing) {
    const chunk = readWhole(copies, path)
    // Another home folder of this Mac may have given the same numbers to ops of its own here.
    if (!chunk || chunk.ops.some(({ seq }) => taken.has(seq))) continue
    writer.writeFile(path, chunk.bytes)
    for (const op of chunk.ops) taken.add(op.seq)
    log.push(...chunk.ops)
    isRecorded = false
  }
  const throughSeq = log.reduce((max, { seq }) => Math.max(max, seq), 0)
  // Last, so that whatever cuts this off, the next pass brings it to its end.
  if (throughSeq && !isRecorded) writeDeviceInfo(root, deviceId, throughSeq)
  return log
}
