import { basename, parse, resolve } from 'node:path'
import { NOT_PROBED, probeFileFacts } from '../../audio/fileFacts.ts'
import { bestRecordedAt } from '../../audio/recordedDate.ts'
import { logger } from '../../diagnostics/logger.ts'
import { isInside } from '../../filesystem/inside.ts'
import { errorMessage } from '../../shared/errorMessage.ts'
import type { VoiceMemoRecord } from '../../voice-memos/types.ts'
import {
  type IdCache,
  type IdCacheEntry,
  type LooseAudioFile,
  loadIdCache,
  looseAudioFile,
  saveIdCache,
} from './audioFiles.ts'
import { fileDate, firstExisting } from './ownAudio.ts'

/** A folder of audio that the app didn't make. Its recordings are known by their bytes, whatever they are called. */
export interface LooseAudioFolder {
  root: string
  deviceId: string
  idPrefix: string
  idCachePath: string
  hashFile: (path: string) => Promise<string>
  walk: () => Promise<LooseAudioFile[]>
  rawMetadata: (relativePath: string) => Record<string, unknown>
  /** When neither its name nor the file itself knows. */
  dateOf?: (relativePath: string) => string | null
}

const SAVE_EVERY_MS = 5000
/**
 * The library waits for a first listing, and most of that time goes into starting ffmpeg for each file. Node reads files
 * on four threads, and one that a cloud drive has yet to fetch blocks its own for as long as that takes.
 */
const READ_AT_ONCE = 3

const warnedOf = new Set<string>()

/** The library is listed every few seconds, and a file that can't be read stays so. */
function warnOnce(event: string, path: string, error: unknown) {
  if (warnedOf.has(path)) return
  warnedOf.add(path)
  logger.warn(event, { path, message: errorMessage(error) })
}

const turns = new Map<string, Promise<void>>()

/** One listing after another: the next finds the ids that the one before worked out, instead of hashing beside it. */
function inTurn<T>(idCachePath: string, work: () => Promise<T>) {
  const answer = (turns.get(idCachePath) ?? Promise.resolve()).then(work)
  const end = () => {}
  turns.set(idCachePath, answer.then(end, end))
  return answer
}

async function probe(path: string) {
  const facts = await probeFileFacts(path)
  return { ...facts, isProbed: facts !== NOT_PROBED }
}

async function readFile(folder: LooseAudioFolder, { path, stats }: LooseAudioFile): Promise<IdCacheEntry> {
  const hash = await folder.hashFile(path)
  const { size, mtimeMs } = stats
  return { size, mtimeMs, sourceId: `${folder.idPrefix}${hash.slice(0, 32)}`, ...(await probe(path)) }
}

const probedAgain = new Set<string>()

/** A busy machine may not have told the length in time. Each process asks once more then. */
async function withLength(path: string, entry: IdCacheEntry): Promise<IdCacheEntry> {
  if (entry.durationSeconds !== null || entry.isProbed || probedAgain.has(path)) return entry
  probedAgain.add(path)
  const probed = await probe(path)
  return probed.isProbed ? { ...entry, ...probed } : entry
}

/** Whether this was worked out about the file as it is now. */
const isAbout = (entry: IdCacheEntry, file: LooseAudioFile | null) =>
  entry.size === file?.stats.size && entry.mtimeMs === file.stats.mtimeMs

function toRecord(folder: LooseAudioFolder, file: LooseAudioFile, entry: IdCacheEntry): VoiceMemoRecord {
  const { relativePath, path, stats } = file
  return {
    sourceId: entry.sourceId,
    deviceId: folder.deviceId,
    title: parse(relativePath).name,
    recordedAt:
      bestRecordedAt(basename(relativePath), entry) ?? folder.dateOf?.(relativePath) ?? fileDate(stats),
    durationSeconds: entry.durationSeconds,
    originalRelativePath: relativePath,
    resolvedBackupPath: path,
    fileSizeBytes: stats.size,
    deleted: false,
    rawMetadata: folder.rawMetadata(relativePath),
  }
}

/**
 * Lists the folder's recordings. Only files that are new or changed are read. One that can't be read, such as a file that
 * a cloud drive has yet to fetch, is left out until it can.
 */
export const listLooseAudio = (folder: LooseAudioFolder, limit?: number) =>
  inTurn(folder.idCachePath, async () => {
    const { idCachePath } = folder
    const files = await folder.walk()
    const known = loadIdCache(idCachePath)
    const added: IdCache = {}
    let savedAt = Date.now()

    const save = () => {
      savedAt = Date.now()
      // Another process may have read other files meanwhile.
      const cache = { ...loadIdCache(idCachePath), ...added }
      const present = new Set(files.map(({ relativePath }) => relativePath))
      const kept = Object.entries(cache).filter(([relativePath]) => present.has(relativePath))
      try {
        saveIdCache(idCachePath, Object.fromEntries(kept))
      } catch (error) {
        warnOnce('library.id_cache_unsaved', idCachePath, error)
      }
    }

    const recordOf = async (found: LooseAudioFile) => {
      const { relativePath } = found
      const entry = known[relativePath]
      if (entry && isAbout(entry, found)) {
        const complete = await withLength(found.path, entry)
        if (complete !== entry) added[relativePath] = complete
        return toRecord(folder, found, complete)
      }
      // Many files may have been read since the walk.
      const file = await looseAudioFile(folder.root, relativePath)
      if (!file) return null
      const read = await readFile(folder, file)
      // A file that is still being written would be another recording each time.
      if (!isAbout(read, await looseAudioFile(folder.root, relativePath))) return null
      added[relativePath] = read
      if (Date.now() - savedAt >= SAVE_EVERY_MS) save()
      return toRecord(folder, file, read)
    }

    const records: (VoiceMemoRecord | null)[] = []
    const waiting = files.slice(0, limit).entries()
    const readOn = async () => {
      for (const [at, file] of waiting) {
        try {
          records[at] = await recordOf(file)
        } catch (error) {
          records[at] = null
          warnOnce('library.file_skipped', file.path, error)
        }
      }
    }
    await Promise.all(Array.from({ length: READ_AT_ONCE }, readOn))
    if (Object.keys(added).length > 0) save()
    return records.filter((record) => record !== null)
  })

/** Only what lies in the folder: a path that climbs out of it finds nothing. */
export function findLooseAudio(root: string, { resolvedBackupPath, originalRelativePath }: VoiceMemoRecord) {
  const path = originalRelativePath === null ? null : resolve(root, originalRelativePath)
  return firstExisting([resolvedBackupPath, path !== null && isInside(root, path) ? path : null])
}
