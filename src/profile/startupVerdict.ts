import { existsSync } from 'node:fs'
import Database from 'better-sqlite3'
import { readPackageVersion } from '../app/buildInfo.ts'
import { CURRENT_SCHEMA_VERSION } from '../database/migrations.ts'
import { openWorkbenchIndex } from '../database/open.ts'
import { OutOfReachError } from '../database/outOfReach.ts'
import { getUserVersion } from '../database/runMigrations.ts'
import { setStrayLogAside } from '../database/strayLog.ts'
import { logger } from '../diagnostics/logger.ts'
import { WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { StartupVerdict } from '../shared/startup.ts'
import { readProfileStamp, writeProfileStamp } from './stamp.ts'

/** The index's own version, without upgrading it; null when there is none to read. */
export function readIndexSchemaVersion(path: string) {
  if (!existsSync(path)) return null
  let index: Database.Database | undefined
  try {
    index = new Database(path, { readonly: true, fileMustExist: true })
    return getUserVersion(index)
  } catch {
    return null
  } finally {
    index?.close()
  }
}

/**
 * The index decides and the stamp backs it up. A newer app on the same schema reads the library well, so the app's
 * version only tells which build to get.
 */
export function verdictForVersions({
  stampSchemaVersion,
  indexSchemaVersion,
  stampAppVersion,
  currentSchemaVersion = CURRENT_SCHEMA_VERSION,
}: {
  stampSchemaVersion: number | null
  indexSchemaVersion: number | null
  stampAppVersion: string | null
  currentSchemaVersion?: number
}): Exclude<StartupVerdict, { kind: 'migration-failed' }> {
  const profileSchemaVersion = Math.max(stampSchemaVersion ?? 0, indexSchemaVersion ?? 0)
  if (profileSchemaVersion <= currentSchemaVersion) return { kind: 'ok' }
  return {
    kind: 'newer-profile',
    profileAppVersion: stampAppVersion,
    profileSchemaVersion,
    currentSchemaVersion,
  }
}

/** The verdict as far as it can be told without changing anything. */
export function compareVersions(indexSchemaVersion = readIndexSchemaVersion(WORKBENCH_INDEX_DB_PATH)) {
  const stamp = readProfileStamp()
  return verdictForVersions({
    stampSchemaVersion: stamp?.schemaVersion ?? null,
    indexSchemaVersion,
    stampAppVersion: stamp?.appVersion ?? null,
  })
}

/**
 * Decides once, before anything is served, whether this build may use the library, and upgrades it if so. Every outcome
 * ends in a screen of the window, hence an answer and never an exception.
 */
export function checkStartup(indexPath = WORKBENCH_INDEX_DB_PATH): StartupVerdict {
  const indexSchemaVersion = readIndexSchemaVersion(indexPath)
  const verdict = compareVersions(indexSchemaVersion)
  if (verdict.kind === 'newer-profile') {
    const { profileSchemaVersion, currentSchemaVersion } = verdict
    logger.warn('startup.newer_profile', { profileSchemaVersion, currentSchemaVersion })
    return verdict
  }
  try {
    setStrayLogAside(indexPath)
    openWorkbenchIndex(indexPath).close()
  } catch (error) {
    // An index out of reach isn't damaged: the next that opens it tells why it can't, or upgrades it.
    if (error instanceof OutOfReachError) return verdict
    logger.error('startup.migration_failed', {
      reason: errorMessage(error),
      fromSchemaVersion: indexSchemaVersion,
      toSchemaVersion: CURRENT_SCHEMA_VERSION,
    })
    const backup = `${indexPath}.bak`
    const wasCopied = indexSchemaVersion !== null && indexSchemaVersion < CURRENT_SCHEMA_VERSION
    return { kind: 'migration-failed', backupPath: wasCopied && existsSync(backup) ? backup : null }
  }
  writeProfileStamp({ appVersion: readPackageVersion(), schemaVersion: CURRENT_SCHEMA_VERSION })
  return verdict
}
