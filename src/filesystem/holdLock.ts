import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'better-sqlite3'

/** SQLite waited for another holder's lock in vain. */
export const isBusy = (error: unknown) =>
  error instanceof Database.SqliteError && error.code.startsWith('SQLITE_BUSY')

/**
 * Holds a lock file until the answered function is called, or this process ends, however it does. Null when somebody
 * else holds it for all of that time, be it in this process. Node can't lock files; SQLite can, and nothing is written.
 */
export function holdLock(path: string, waitMs = 0) {
  let lock: Database.Database | undefined
  try {
    mkdirSync(dirname(path), { recursive: true })
    lock = new Database(path, { timeout: waitMs })
    lock.exec('BEGIN EXCLUSIVE')
  } catch (error) {
    lock?.close()
    if (isBusy(error)) return null
    // Where no lock can be made, as on a full disk, nobody has one either.
    return () => {}
  }
  return () => void lock.close()
}
