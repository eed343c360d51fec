import { namesIn } from '../filesystem/folder.ts'
import { sourceIdFromTakeFile } from './files.ts'
import { readTakeSidecar, type TakeSidecar, writeTakeSidecar } from './sidecar.ts'

/**
 * The one file of each finished take and new recording, by id; null when the folder is missing or can't be read. Beside
 * its encoded audio, a WAV no longer counts.
 */
export function takeFilesIn(folder: string) {
  const names = namesIn(folder)
  if (!names) return null
  const files = new Map<string, string>()
  for (const name of names) {
    const sourceId = sourceIdFromTakeFile(name)
    if (sourceId && (!files.has(sourceId) || name.endsWith('.m4a'))) files.set(sourceId, name)
  }
  return files
}

/** Replaces some of what is noted beside a take; one without a sidecar gets none. */
export function changeTakeSidecar(folder: string, sourceId: string, change: Partial<TakeSidecar>) {
  const sidecar = readTakeSidecar(folder, sourceId)
  if (sidecar) writeTakeSidecar(folder, sourceId, { ...sidecar, ...change })
}
