import { createHash } from 'node:crypto'
import type { Stats } from 'node:fs'
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { readJsonFile, replaceJsonFile } from '../../filesystem/jsonFile.ts'
import { IMPORT_AUDIO_EXTENSIONS } from '../../shared/audioExtensions.ts'
import { isRecord } from '../../shared/isRecord.ts'

/** Hidden files are left out, and with them what is still being written under a hidden name. */
export function isImportableAudioFile(name: string) {
  const lowerCase = name.toLowerCase()
  return !name.startsWith('.') && IMPORT_AUDIO_EXTENSIONS.some((extension) => lowerCase.endsWith(extension))
}

/** The headers alone of the shortest memo take more. Less is a placeholder or a broken download. */
export const MIN_AUDIO_FILE_BYTES = 1024

export const hasPlausibleAudioSize = (bytes: number) =>
  Number.isFinite(bytes) && bytes >= MIN_AUDIO_FILE_BYTES

/** An audio file that someone else put into a folder. */
export interface LooseAudioFile {
  /** Below the listed folder, with "/" between names. */
  relativePath: string
  path: string
  stats: Stats
}

/** Null when the file is gone, can't be looked at or is too small to hold sound. */
export async function looseAudioFile(root: string, relativePath: string): Promise<LooseAudioFile | null> {
  const path = join(root, relativePath)
  const stats = await stat(path).catch(() => null)
  return stats?.isFile() && hasPlausibleAudioSize(stats.size) ? { relativePath, path, stats } : null
}

export async function hashFileContents(path: string) {
  const hash = createHash('sha256')
  for await (const chunk of createReadStream(path, { highWaterMark: 1 << 18 })) hash.update(chunk)
  return hash.digest('hex')
}

/** What was worked out about a file when it had this size and time. */
export interface IdCacheEntry {
  size: number
  mtimeMs: number
  sourceId: string
  durationSeconds: number | null
  createdAt: string | null
  /** Whether a missing length is ffmpeg's own answer. Other versions of the app don't say. */
  isProbed: boolean
}

/** By relative path. */
export type IdCache = Record<string, IdCacheEntry>

function readEntry(value: unknown): IdCacheEntry | null {
  if (!isRecord(value)) return null
  const { size, mtimeMs, sourceId, durationSeconds, createdAt, isProbed } = value
  if (typeof size !== 'number' || typeof mtimeMs !== 'number' || typeof sourceId !== 'string') return null
  return {
    size,
    mtimeMs,
    sourceId,
    durationSeconds: typeof durationSeconds === 'number' ? durationSeconds : null,
    createdAt: typeof createdAt === 'string' ? createdAt : null,
    isProbed: isProbed === true,
  }
}

/** A damaged cache is an empty one: all it costs is to read the files again. */
export function loadIdCache(path: string): IdCache {
  const stored = readJsonFile(path)
  const cache: IdCache = {}
  for (const [relativePath, value] of Object.entries(isRecord(stored) ? stored : {})) {
    const entry = readEntry(value)
    if (entry) cache[relativePath] = entry
  }
  return cache
}

/** In one piece, since the app, its sync process and the watcher all read it. */
export const saveIdCache = (path: string, cache: IdCache) => replaceJsonFile(path, cache)
