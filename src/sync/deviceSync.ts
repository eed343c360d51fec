import { existsSync, mkdirSync, renameSync, rmSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { logger } from '../diagnostics/logger.ts'
import { fileSize } from '../filesystem/fileSize.ts'
import { holdLock } from '../filesystem/holdLock.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { controlPlaneBaseUrl } from '../settings/env.ts'
import { readSettings } from '../settings/settings.ts'
import { deviceSignedHeaders } from '../share/deviceSignedHeaders.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { isRecord } from '../shared/isRecord.ts'
import { isPlainSegment } from '../shared/sourceIds.ts'

/** In the import folder, which lists what lies deeper, too. */
export const PHONE_SYNC_SUBDIR = 'Phone Sync'

const PATIENCE_MS = 30_000
const LOCK_PATH = join(WORKBENCH_HOME, 'phone-sync.lock')

export interface DeviceSyncResult {
  /** There was nothing to ask, which is no fault. */
  skipped: boolean
  /** Why the poll ended early. */
  reason?: string
  downloaded: number
  acked: number
  failed: number
  /** Of the files that are here now. */
  paths: string[]
}

const NOTHING: Readonly<DeviceSyncResult> = { skipped: false, downloaded: 0, acked: 0, failed: 0, paths: [] }

/** Phone and Mac share a secret, and by it the control plane knows that they belong together. */
function accountHeaders() {
  const key = process.env.PELLUCRANE_ACCOUNT_KEY?.trim()
  return key ? { Authorization: `Bearer ${key}` } : {}
}

const ask = (path: string, request: RequestInit & { headers?: Record<string, string> } = {}) =>
  fetch(`${controlPlaneBaseUrl()}/v1/sync/${path}`, {
    ...request,
    headers: { ...accountHeaders(), ...request.headers },
    signal: AbortSignal.timeout(PATIENCE_MS),
  })

/**
 * Asks what waits. That this Mac signs it opens the account: until then the phone can't send anything. One that can't sign
 * asks all the same, and gets what waits in an account that's open.
 */
async function askPending() {
  let unsigned: string | undefined
  const signing = deviceSignedHeaders(controlPlaneBaseUrl(), 'GET', '/v1/sync/pending', '')
  const headers = await signing.catch((error) => {
    unsigned = errorMessage(error)
    return {}
  })
  return { pending: await ask('pending', { headers }), unsigned }
}

/** The key comes from outside, and whatever it says, the file lands in the folder. */
function finalNameFromObjectKey(objectKey: string) {
  const name = objectKey.split('/').at(-1) ?? ''
  return isPlainSegment(name) ? name : `recording-${Date.now()}.m4a`
}

/** A size of 0 means that none was told. */
function alreadyPresent(path: string, sizeBytes: number) {
  const held = fileSize(path) ?? 0
  return sizeBytes > 0 ? held === sizeBytes : held > 0
}

/** The control plane's copy goes once this one is acknowledged, so only a whole file, and one on the disk, gets its name. */
async function downloadToFile(url: string, path: string, sizeBytes: number) {
  const reply = await fetch(url)
  if (!reply.ok || !reply.body) throw new Error(`Download failed (${reply.status})`)
  const partial = `${path}.partial`
  try {
    // Opened first: a stream that fails at once would make its file after it was removed.
    const file = await open(partial, 'w')
    await pipeline(Readable.from(reply.body), file.createWriteStream({ flush: true }))
    const received = fileSize(partial)
    if (sizeBytes > 0 && received !== sizeBytes)
      throw new Error(`Download ended after ${received} of ${sizeBytes} bytes`)
    renameSync(partial, path)
  } catch (error) {
    rmSync(partial, { force: true })
    throw error
  }
}

async function acknowledge(objectKeys: readonly string[]) {
  if (objectKeys.length === 0) return 0
  try {
    const reply = await ask('ack', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ objectKeys }),
    })
    if (reply.ok) return objectKeys.length
    const body = (await reply.text()).slice(0, 300)
    logger.error('device_sync.ack_failed', { status: reply.status, body })
  } catch (error) {
    logger.error('device_sync.ack_unreachable', { message: errorMessage(error) })
  }
  return 0
}

/** Fetches what the phone sent to the control plane into the folder, and lets the control plane forget what is here. */
async function fetchUploads(items: readonly unknown[], folder: string): Promise<DeviceSyncResult> {
  const result: DeviceSyncResult = { ...NOTHING, paths: [] }
  const here: string[] = []
  for (const item of items) {
    const { objectKey, downloadUrl, sizeBytes }: Record<string, unknown> = isRecord(item) ? item : {}
    if (typeof objectKey !== 'string' || typeof downloadUrl !== 'string' || !objectKey || !downloadUrl) {
      result.failed++
      continue
    }
    const size = typeof sizeBytes === 'number' ? sizeBytes : 0
    const path = join(folder, finalNameFromObjectKey(objectKey))
    const shortKey = objectKey.slice(0, 64)
    try {
      if (!alreadyPresent(path, size)) {
        await downloadToFile(downloadUrl, path, size)
        result.downloaded++
        logger.info('device_sync.downloaded', { objectKey: shortKey, dest: path })
      }
      here.push(objectKey)
      result.paths.push(path)
    } catch (error) {
      result.failed++
      logger.error('device_sync.download_failed', { objectKey: shortKey, message: errorMessage(error) })
    }
  }
  return { ...result, acked: await acknowledge(here) }
}

/** Asks what waits, and fetches that. */
async function fetchWaiting(folder: string): Promise<DeviceSyncResult> {
  let answer: Awaited<ReturnType<typeof askPending>>
  try {
    answer = await askPending()
  } catch (error) {
    logger.error('device_sync.pending_unreachable', { message: errorMessage(error) })
    return { ...NOTHING, reason: 'pending_unreachable' }
  }
  const { pending, unsigned } = answer
  const { ok, status } = pending
  if (status === 503) return { ...NOTHING, skipped: true, reason: 'sync_not_configured' }
  const text = await pending.text()
  if (!ok) {
    logger.error('device_sync.pending_failed', { status, body: text.slice(0, 300), unsigned })
    return { ...NOTHING, reason: `pending_${status}` }
  }
  let list: unknown
  try {
    list = JSON.parse(text)
  } catch {
    logger.error('device_sync.pending_bad_json')
    return { ...NOTHING, reason: 'pending_bad_json' }
  }
  return fetchUploads(isRecord(list) && Array.isArray(list.items) ? list.items : [], folder)
}

/** Fetches the recordings that the phone sent over the internet into the import folder. */
export async function pollDeviceSync(): Promise<DeviceSyncResult> {
  const { deviceSyncEnabled, importFolderPath } = readSettings()
  if (!deviceSyncEnabled) return { ...NOTHING, skipped: true, reason: 'device_sync_disabled' }
  const importFolder = importFolderPath?.trim()
  if (!importFolder || !existsSync(importFolder))
    return { ...NOTHING, skipped: true, reason: 'no_import_folder' }
  const folder = join(importFolder, PHONE_SYNC_SUBDIR)
  mkdirSync(folder, { recursive: true })
  // A watcher may run beside the app. Both would write into one file, and the control plane deletes its own after that.
  const unlock = holdLock(LOCK_PATH)
  if (!unlock) return { ...NOTHING, skipped: true, reason: 'already_running' }
  return fetchWaiting(folder).finally(unlock)
}
