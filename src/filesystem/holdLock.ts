import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'better-sqlite3'

/**
 * Holds a lock file until the answered function is called, or this process ends, however it does. Null when somebody
 * else holds it for all of that time, be it in this process. Node can't lock files; SQLite can, and nothing is written.
 */
export function holdLock(path: string, waitMs = 0) {
  mkdirSync(dirname(path), { recursive: true })
  const lock = new Database(path, { timeout: waitMs })
  try {
    lock.exec('BEGIN EXCLUSIVE')
    return () => void lock.close()
  } catch (error) {
    lock.close()
    if (error instanceof Database.SqliteError && error.code.startsWith('SQLITE_BUSY')) return null
    throw error
  }
}
