import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { indexFiles } from '../database/indexFiles.ts'
import { logger } from '../diagnostics/logger.ts'
import { holdLock } from '../filesystem/holdLock.ts'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_RESTORE_DIR } from '../filesystem/paths.ts'
import { discardFolder } from '../filesystem/tempFolder.ts'
import { resetSettingsCache } from '../settings/settings.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { isRecord } from '../shared/isRecord.ts'
import { isTextList } from '../shared/isTextList.ts'
import { PROFILE_PARTS } from './profileParts.ts'

/** The profile to come, its parts under their names in a snapshot. */
export const NEXT_PROFILE_DIR = join(WORKBENCH_RESTORE_DIR, 'next')
const OLD_PROFILE_DIR = join(WORKBENCH_RESTORE_DIR, 'old')
/** While it's there, the profile is partly the old one and partly the next. */
const PLAN_PATH = join(WORKBENCH_RESTORE_DIR, 'plan.json')

interface Replacement {
  /** The snapshot that is restored, and the one that holds what the profile was. */
  id: string
  before: string
}

interface Plan extends Replacement {
  /** The parts that the next profile doesn't have. */
  absent: string[]
}

function setAside(path: string) {
  mkdirSync(OLD_PROFILE_DIR, { recursive: true })
  for (const part of indexFiles(path)) {
    renameSync(part, join(OLD_PROFILE_DIR, `${readdirSync(OLD_PROFILE_DIR).length}-${basename(part)}`))
  }
}

function carryOut({ id, before, absent }: Plan) {
  try {
    for (const [name, path] of PROFILE_PARTS) {
      const next = join(NEXT_PROFILE_DIR, name)
      // What is neither there nor absent was put in its place before the process was killed.
      if (!existsSync(next) && !absent.includes(name)) continue
      setAside(path)
      if (absent.includes(name)) continue
      mkdirSync(dirname(path), { recursive: true })
      renameSync(next, path)
    }
    rmSync(PLAN_PATH)
  } catch (error) {
    logger.error('snapshot.restore_failed', { id, before, message: errorMessage(error) })
    // Tried again at the next start, it would take away what the user does until then.
    renameSync(WORKBENCH_RESTORE_DIR, `${WORKBENCH_RESTORE_DIR}-failed-${Date.now()}`)
    throw error
  } finally {
    resetSettingsCache()
  }
  discardFolder(WORKBENCH_RESTORE_DIR)
}

/** Others would take the folder for what a killed restore left. */
export const lockRestore = () => holdLock(`${WORKBENCH_RESTORE_DIR}.lock`)

/** Drops the profile that was made ready, unless it's taking the place of this one already. */
export function dropNextProfile() {
  if (!existsSync(PLAN_PATH)) discardFolder(WORKBENCH_RESTORE_DIR)
}

/**
 * Puts the profile that was made ready in the place of this one. It's done in one go, so nothing else of this process
 * finds half of each; should the process be killed, the next start goes on with it.
 */
export function replaceProfile(replacement: Replacement) {
  const absent = PROFILE_PARTS.map(([name]) => name).filter(
    (name) => !existsSync(join(NEXT_PROFILE_DIR, name)),
  )
  const plan: Plan = { ...replacement, absent }
  replaceJsonFile(PLAN_PATH, plan)
  carryOut(plan)
}

function readPlan(): Plan | null {
  const plan = readJsonFile(PLAN_PATH)
  if (!isRecord(plan) || !isTextList(plan.absent)) return null
  return { id: String(plan.id), before: String(plan.before), absent: plan.absent }
}

/** Ends a restore in which the app was killed, before anyone reads the profile; one that had replaced nothing is dropped. */
export function finishRestore() {
  if (!existsSync(WORKBENCH_RESTORE_DIR)) return
  const unlock = lockRestore()
  if (!unlock) return
  try {
    const plan = readPlan()
    if (!plan) return dropNextProfile()
    carryOut(plan)
    logger.warn('snapshot.restore_finished', { id: plan.id, before: plan.before })
  } catch {
    // `carryOut` has logged it, with the snapshot that holds what the profile was.
  } finally {
    unlock()
  }
}
