import { existsSync, lstatSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { leaveLostWordsInNotes } from '../apple-notes/exportedNotes.ts'
import { canMakeRoom, indexFiles } from '../database/indexFiles.ts'
import { openWorkbenchIndex } from '../database/open.ts'
import { OutOfReachError } from '../database/outOfReach.ts'
import { resetFirstUseIndex } from '../database/resetFirstUse.ts'
import { withTransaction } from '../database/transaction.ts'
import { logger } from '../diagnostics/logger.ts'
import { claim } from '../filesystem/claim.ts'
import { isBusy } from '../filesystem/holdLock.ts'
import { replaceJsonFile } from '../filesystem/jsonFile.ts'
import { namesIn } from '../filesystem/namesIn.ts'
import {
  CONTAINER_LIBRARY_SNAPSHOT_PATH,
  WORKBENCH_CACHE_DIR,
  WORKBENCH_INDEX_DB_PATH,
  WORKBENCH_MODELS_DIR,
  WORKBENCH_SETTINGS_PATH,
  WORKBENCH_SNIPPETS_DIR,
  WORKBENCH_TAKES_DIR,
} from '../filesystem/paths.ts'
import { resetSettingsCache } from '../settings/settings.ts'
import { writeDevResetHorizon } from '../sync/devResetHorizon.ts'
import { forgetAnalyticsChoice, TELEMETRY_STATE_PATH } from '../telemetry/counters.ts'
import { unloadLocalTitleModel } from '../title/askTitleModel.ts'
import { markFirstUsePending } from './firstUse.ts'
import { PROFILE_STAMP_PATH, readProfileStamp, writeProfileStamp } from './stamp.ts'

export interface ProfileResetReport {
  /** The profile's files that were there and are gone or begun anew. */
  removed: string[]
  /** By their names in the models' folder. */
  modelsRemoved: string[]
  /** Half-written clips and takes. */
  snippetsRemoved: number
  takesRemoved: number
}

export interface ProfileResetOptions {
  keepModels: boolean
  reason: 'start_over' | 'dev'
  /** The user's folder that the old profile was saved in. It stays in force, or nobody would find that. */
  snapshotFolderPath?: string | null
}

export const firstUseProfileFiles = () => [
  WORKBENCH_SETTINGS_PATH,
  CONTAINER_LIBRARY_SNAPSHOT_PATH,
  TELEMETRY_STATE_PATH,
  PROFILE_STAMP_PATH,
]

/** Whether something is wrong with the index itself. What only keeps it shut for now is thrown. */
export function isIndexUnreadable() {
  const path = WORKBENCH_INDEX_DB_PATH
  try {
    openWorkbenchIndex(path, { acceptNewer: true }).close()
    return false
  } catch (error) {
    if (error instanceof OutOfReachError || isBusy(error) || !canMakeRoom(path)) throw error
    return true
  }
}

/**
 * An index that can't be opened can't be emptied either. It stays beside the new one, whole, with all that the user typed:
 * a later version may be able to read it.
 */
function setUnreadableIndexAside() {
  if (!isIndexUnreadable()) return
  const path = WORKBENCH_INDEX_DB_PATH
  // Before it's gone, so that the new library is in setup wherever this process is cut off.
  markFirstUsePending()
  const aside = `${path}.set-aside-${Date.now()}`
  // Its log goes first, which a new index must never meet.
  for (const file of indexFiles(path).reverse()) renameSync(file, aside + file.slice(path.length))
  logger.warn('index.set_aside', { path: aside })
}

/** In place, since others have the index open. One that a newer version wrote is this version's again after it. */
function emptyIndex() {
  const stamp = readProfileStamp()
  const index = openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH, { acceptNewer: true })
  try {
    withTransaction(index, () => {
      resetFirstUseIndex(index)
      leaveLostWordsInNotes(index)
      // Before it holds, so that an emptied library is in setup wherever this process is cut off.
      markFirstUsePending()
    })
  } catch (error) {
    if (stamp) writeProfileStamp(stamp)
    throw error
  } finally {
    index.close()
  }
}

/** Where the folder is a link, what it leads to belongs to somebody else, too. */
function removeModels() {
  const folder = lstatSync(WORKBENCH_MODELS_DIR, { throwIfNoEntry: false })
  if (folder?.isSymbolicLink()) {
    rmSync(WORKBENCH_MODELS_DIR)
    return ['(link)']
  }
  const names = folder ? readdirSync(WORKBENCH_MODELS_DIR) : []
  for (const name of names) rmSync(join(WORKBENCH_MODELS_DIR, name), { recursive: true })
  return names
}

const LEFTOVER_ENDS = ['.part.m4a', '.tmp']

/** Removes what encoders that were cut off left in a folder of clips or takes, and answers how many files that were. */
export function removeLeftovers(folder: string) {
  let removed = 0
  for (const name of namesIn(folder) ?? []) {
    const end = LEFTOVER_ENDS.find((end) => name.startsWith('.') && name.endsWith(end))
    // An encoder that still runs holds the lock of its clip or take.
    const release = end && claim(join(folder, `${name.slice(0, -end.length)}.lock`))
    if (!release) continue
    try {
      rmSync(join(folder, name), { force: true })
      removed++
    } finally {
      release()
    }
  }
  return removed
}

/**
 * Makes this a new user's profile again: all that was found out about the library goes, and so do the settings. What the
 * user made in the app stays, with its words, and so does all that lies outside the app's folder. Nothing may work on the
 * library meanwhile.
 */
export async function resetFirstUseProfile({
  keepModels,
  reason,
  snapshotFolderPath,
}: ProfileResetOptions): Promise<ProfileResetReport> {
  // First of all, so that the log tells a profile that was emptied from one that was lost.
  logger.info('profile.reset_started', { reason, keepModels })
  // While the title model is loaded, its file is open.
  if (!keepModels) await unloadLocalTitleModel()
  const removed = firstUseProfileFiles().filter((path) => existsSync(path))
  setUnreadableIndexAside()
  emptyIndex()
  if (reason === 'dev') writeDevResetHorizon()
  // Before the settings, without which usage reports are on.
  forgetAnalyticsChoice()
  if (snapshotFolderPath) replaceJsonFile(WORKBENCH_SETTINGS_PATH, { snapshotFolderPath })
  else rmSync(WORKBENCH_SETTINGS_PATH, { force: true })
  rmSync(CONTAINER_LIBRARY_SNAPSHOT_PATH, { force: true })
  resetSettingsCache()
  const modelsRemoved = keepModels ? [] : removeModels()
  // The window may be putting something there just now.
  await rm(WORKBENCH_CACHE_DIR, { recursive: true, force: true, maxRetries: 5 })
  const snippetsRemoved = removeLeftovers(WORKBENCH_SNIPPETS_DIR)
  const takesRemoved = removeLeftovers(WORKBENCH_TAKES_DIR)
  logger.info('profile.reset_done', {
    reason,
    filesRemoved: removed.length,
    modelsRemoved: modelsRemoved.length,
    snippetsRemoved,
    takesRemoved,
  })
  return { removed, modelsRemoved, snippetsRemoved, takesRemoved }
}
