import { closeSync, openSync, readdirSync, readSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { fileSize } from '../filesystem/fileSize.ts'
import { isInside } from '../filesystem/inside.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { SYNCED_STORE_DEVICE_ID } from '../shared/sourceIds.ts'
import {
  countRecordings,
  isDamagedOrBusy,
  openRecordingsDb,
  readRecordings,
  voiceMemosOpenFailureMessage,
} from './storeReader.ts'
import { folderInspection, type VoiceMemoRecord, type VoiceMemoSource } from './types.ts'

/** Where Voice Memos keeps what iCloud brings from all devices. A trial launch points this at a folder of its own. */
export const SYNCED_STORE_RECORDINGS_DIR =
  process.env.PELLUCRANE_SYNCED_STORE_DIR?.trim() ||
  join(homedir(), 'Library/Group Containers/group.com.apple.VoiceMemos.shared/Recordings')

const DEFAULT_LIMIT = 20

export const syncedStoreDbPath = (folder: string) => join(folder, 'CloudRecordings.db')

export const isStoreAudioFile = (name: string) => /\.(?:m4a|qta)$/i.test(name)

/** Also true on a Mac that doesn't let the app read the store, or even look for it. */
export function syncedStoreExists(folder = SYNCED_STORE_RECORDINGS_DIR) {
  try {
    return statSync(syncedStoreDbPath(folder), { throwIfNoEntry: false }) !== undefined
  } catch {
    return true
  }
}

/** macOS lists an app under Full Disk Access only once it has tried to read a protected file, not just looked for it. */
export function touchSyncedStore(folder = SYNCED_STORE_RECORDINGS_DIR) {
  if (!syncedStoreExists(folder)) return { attempted: false, readable: false }
  let file: number | undefined
  try {
    file = openSync(syncedStoreDbPath(folder), 'r')
    readSync(file, new Uint8Array(1), 0, 1, 0)
    return { attempted: true, readable: true }
  } catch {
    return { attempted: true, readable: false }
  } finally {
    if (file !== undefined) closeSync(file)
  }
}

function countRecordingsIn(path: string) {
  const store = openRecordingsDb(path)
  try {
    return countRecordings(store)
  } finally {
    store.close()
  }
}

/** The recordings of Voice Memos on this Mac. Nothing in its folder is ever changed, and no connection stays open. */
export class SyncedStoreSource implements VoiceMemoSource {
  readonly #folder: string

  constructor(folder = SYNCED_STORE_RECORDINGS_DIR) {
    this.#folder = resolve(folder)
  }

  async inspect() {
    const folder = this.#folder
    const path = syncedStoreDbPath(folder)
    if (!syncedStoreExists(folder)) {
      const note = `No CloudRecordings.db at ${path} — the Mac's Voice Memos app has no synced store here.`
      return folderInspection(folder, { ok: false, voiceMemoRecordCount: null, notes: [note] })
    }
    const notes: string[] = []
    const answer = (ok: boolean, voiceMemoRecordCount: number | null = null) => ({
      ...folderInspection(folder, { ok, voiceMemoRecordCount, notes }),
      hasManifestDb: true,
      voiceMemoDomainFound: true,
    })
    let files: number
    try {
      files = readdirSync(folder).filter(isStoreAudioFile).length
    } catch (error) {
      const reason = errorMessage(error)
      notes.push(`Cannot read synced store directory (grant Full Disk Access in System Settings): ${reason}`)
      return answer(false)
    }
    notes.push(`Synced store at ${folder}`, `${files} audio file(s) (.m4a/.qta) present in the store.`)
    try {
      const found = countRecordingsIn(path)
      if (!found) {
        notes.push('Opened CloudRecordings.db but no table matched expected column heuristics.')
        return answer(true)
      }
      notes.push(`Recordings table identified as "${found.table}" with ${found.count} row(s).`)
      const missing = found.count - files
      if (missing > 0) {
        notes.push(`${missing} record(s) have no local audio file (trashed, cloud-evicted, or superseded).`)
      }
      return answer(true, found.count)
    } catch (error) {
      notes.push(`Failed to open CloudRecordings.db read-only: ${errorMessage(error)}`)
      return answer(false)
    }
  }

  async listRecordings({ limit = DEFAULT_LIMIT }: { limit?: number } = {}) {
    if (!syncedStoreExists(this.#folder)) return []
    const store = this.#openStore()
    try {
      return readRecordings(store, {
        limit,
        deviceId: SYNCED_STORE_DEVICE_ID,
        findAudio: (relativePath) => this.#findAudio(relativePath),
      })
    } finally {
      store.close()
    }
  }

  async resolveAudio({ resolvedBackupPath, originalRelativePath }: VoiceMemoRecord) {
    if (resolvedBackupPath && fileSize(resolvedBackupPath) !== null) return resolvedBackupPath
    return (originalRelativePath && this.#findAudio(originalRelativePath)?.path) || null
  }

  /** Only what lies in the store's folder: a path in the database can't make the app play or send another file. */
  #findAudio(relativePath: string) {
    const path = resolve(this.#folder, relativePath)
    const sizeBytes = isInside(this.#folder, path) ? fileSize(path) : null
    return sizeBytes === null ? null : { path, sizeBytes }
  }

  #openStore() {
    try {
      return openRecordingsDb(syncedStoreDbPath(this.#folder))
    } catch (error) {
      if (isDamagedOrBusy(error)) throw error
      throw new Error(voiceMemosOpenFailureMessage(error), { cause: error })
    }
  }
}
