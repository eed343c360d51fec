import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { ContainerReader } from '../container/reader.ts'
import type { ContainerScan } from '../container/scan.ts'
import { fileSize } from '../filesystem/fileSize.ts'
import { namesIn } from '../filesystem/folder.ts'
import { replaceFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_CACHE_DIR } from '../filesystem/paths.ts'
import { readChunk, serializeChunk } from '../shared/syncChunk.ts'
import type { SyncOp } from '../shared/syncOp.ts'

export const SYNC_LOGS_DIR = join(WORKBENCH_CACHE_DIR, 'sync-logs')

/** Copies of the logs in one folder, laid out as they are there. Other folders hold other libraries. */
export const memoryOf = (root: string) =>
  join(SYNC_LOGS_DIR, createHash('sha256').update(root).digest('hex').slice(0, 16))

/** Those of every folder that was ever read. */
export const listMemories = () => (namesIn(SYNC_LOGS_DIR) ?? []).map((name) => join(SYNC_LOGS_DIR, name))

/**
 * All ops that this Mac has ever read in a folder, and its own from any. iCloud may take back a piece of a log, and without it an
 * older edit would take the place of a newer one, withdrawn words would return and recordings vanish.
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

  const takenBack = listMemories().flatMap((copies) =>
    readdirSync(copies, { recursive: true, encoding: 'utf8' })
      .filter((path) => path.endsWith('.ndjson') && !whole.has(path))
      .filter((path) => copies === memory || path.startsWith(`devices/${selfDeviceId}/ops/`))
      .map((path) => join(copies, path)),
  )
  return [...ops, ...takenBack.flatMap((path) => readChunk(readFileSync(path, 'utf8')).ops)]
}
