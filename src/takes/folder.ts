import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { logger } from '../diagnostics/logger.ts'
import { namesIn } from '../filesystem/namesIn.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { isPlainSegment } from '../shared/sourceIds.ts'
import { sourceIdFromTakeFile } from './fileNames.ts'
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

/**
 * Replaces some of what is noted beside a take; one without a sidecar gets none. What can't be written now, as on a full
 * disk, is put right when takes next join their families: the index has it.
 */
export function changeTakeSidecar(folder: string, sourceId: string, change: Partial<TakeSidecar>) {
  const sidecar = readTakeSidecar(folder, sourceId)
  if (!sidecar) return
  try {
    writeTakeSidecar(folder, sourceId, { ...sidecar, ...change })
  } catch (error) {
    logger.warn('take.sidecar_failed', { sourceId, message: errorMessage(error) })
  }
}

/** Removes a file of the folder, and none elsewhere. One that can't be removed stays. */
export function removeTakeFile(folder: string, name: string) {
  if (!isPlainSegment(name)) return
  try {
    rmSync(join(folder, name))
  } catch {
    // Mostly it's gone already.
  }
}
