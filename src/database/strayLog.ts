import { renameSync, statSync } from 'node:fs'
import Database from 'better-sqlite3'
import { logger } from '../diagnostics/logger.ts'

function isDamaged(path: string) {
  let index: Database.Database | undefined
  try {
    index = new Database(path, { readonly: true, fileMustExist: true })
    return index.pragma('integrity_check(1)', { simple: true }) !== 'ok'
  } catch (error) {
    return error instanceof Database.SqliteError && error.code.startsWith('SQLITE_CORRUPT')
  } finally {
    index?.close()
  }
}

/**
 * SQLite knows the log of the latest changes by its name alone. One that a crash left there would go into an index that
 * was put back from a backup since, and ruin it: such a log is set aside. To be called before the index is opened.
 */
export function setStrayLogAside(dbPath: string) {
  const log = `${dbPath}-wal`
  const indexFacts = statSync(dbPath, { throwIfNoEntry: false })
  const logFacts = statSync(log, { throwIfNoEntry: false })
  // A log that belongs to its index is as a rule the younger one, and the check takes a while in a large library.
  if (!indexFacts || !logFacts?.size || indexFacts.ctimeMs <= logFacts.mtimeMs) return
  if (!isDamaged(dbPath)) return
  const aside = `${log}.unused`
  renameSync(log, aside)
  // Nothing is won where the index is damaged by itself.
  if (isDamaged(dbPath)) renameSync(aside, log)
  else logger.warn('index.stray_log_set_aside', { path: aside })
}
