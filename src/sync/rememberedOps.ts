import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { ContainerReader } from '../container/reader.ts'
import type { ContainerScan } from '../container/scan.ts'
import { fileSize } from '../filesystem/fileSize.ts'
import { replaceFile } from '../filesystem/jsonFile.ts'
import { namesIn } from '../filesystem/namesIn.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { readChunk, serializeChunk } from '../shared/syncChunk.ts'
import type { SyncOp } from '../shared/syncOp.ts'

/**
 * Not in the cache, which goes with a Start over: the phone goes by what it was told, and the next sync finds that nowhere else if
 * the shared folder was emptied.
 */
export const SYNC_LOGS_DIR = join(WORKBENCH_HOME, 'sync-logs')

/** Copies of the logs in one folder, laid out as they are there. Other folders hold other libraries. */
export const memoryOf = (root: string) =>
  join(SYNC_LOGS_DIR, createHash('sha256').update(root).digest('hex').slice(0, 16))

/** The folders with copies of logs, one for each shared folder that was ever read. The Finder may put files there, too. */
export const listMemories = () =>
  (namesIn(SYNC_LOGS_DIR) ?? [])
    .filter((name) => /^[0-9a-f]{16}$/.test(name))
    .map((name) => join(SYNC_LOGS_DIR, name))

/** What the copies hold beyond these chunks. */
const readCopies = (memory: string, known: ReadonlySet<string>) =>
  readdirSync(memory, { recursive: true, encoding: 'utf8' })
    .filter((path) => path.endsWith('.ndjson') && !known.has(path))
    .flatMap((path) => readChunk(readFileSync(join(memory, path), 'utf8')).ops)

/** The last number that the copies know of a device's log; 0 where they know none. */
export const lastCopiedSeq = (deviceId: string) =>
  listMemories()
    .flatMap((memory) => readCopies(memory, new Set()))
    .reduce((last, op) => (op.deviceId === deviceId ? Math.max(last, op.seq) : last), 0)

/**
 * All ops that this Mac has ever read in a folder, and those from others that concern the recordings there. iCloud may take back
 * a piece of a log, and a folder that the user moves to gets the phone's only later. Without them an older edit would take the
 * place of a newer one, withdrawn words would return and recordings vanish.
 */
export function everyKnownOp({ root, devices, ops, gaps }: ContainerScan, selfDeviceId: string): SyncOp[] {
  const memory = memoryOf(root)
  const reader = new ContainerReader(root)
  const chunks = devices.flatMap((device) => device.chunks)
  for (const { relativePath } of chunks) {
    const copy = join(memory, relativePath)
    // Logs only ever grow.
    if ((fileSize(join(root, relativePath)) ?? 0) <= (fileSize(copy) ?? 0)) continue
    const file = reader.inspect(relativePath)
    if (file.kind === 'ready') replaceFile(copy, file.bytes, { flush: false })
  }
  const whole = new Set(chunks.filter(({ complete }) => complete).map(({ relativePath }) => relativePath))
  for (const { deviceId, checkpointOps } of devices) {
    const folder = `devices/${deviceId}/checkpoint`
    if (!checkpointOps.length || gaps.some((path) => path.startsWith(`${folder}/`))) continue
    // Unlike a log it's written anew, and may have got smaller: the last one that was here whole is the one that counts.
    replaceFile(join(memory, `${folder}.ndjson`), serializeChunk(checkpointOps), { flush: false })
    whole.add(`${folder}.ndjson`)
  }

  const memories = listMemories()
  const copied = (folders: readonly string[]) => folders.flatMap((folder) => readCopies(folder, whole))
  const known = [...ops, ...copied(memories.filter((folder) => folder === memory))]
  const elsewhere = copied(memories.filter((folder) => folder !== memory))
  const isOwn = ({ deviceId }: SyncOp) => deviceId === selfDeviceId
  const created = new Set(
    [...known, ...elsewhere.filter(isOwn)]
      .filter(({ type }) => type === 'recording.created')
      .map(({ sourceId }) => sourceId),
  )
  return [...known, ...elsewhere.filter((op) => isOwn(op) || created.has(op.sourceId))]
}
