import { existsSync, lstatSync } from 'node:fs'
import Database from 'better-sqlite3'
import { isBusy } from '../filesystem/holdLock.ts'

/** An index goes with its log, which must never meet another index. */
export const indexFiles = (dbPath: string) =>
  ['', '-wal', '-shm'].map((end) => dbPath + end).filter((path) => lstatSync(path, { throwIfNoEntry: false }))

/** SQLite can't make sense of the index, or it is none. */
export const isDamage = (error: unknown) =>
  error instanceof Error && 'code' in error && /^SQLITE_(?:CORRUPT|NOTADB)/.test(String(error.code))

/**
 * Puts what is still in an index's log into its file, so that the file can be replaced. False while anybody has it open:
 * they would go on writing into the old one, and clear the new one's log away when they close it.
 */
export function foldLogIn(dbPath: string) {
  if (!existsSync(dbPath)) return true
  const index = new Database(dbPath, { fileMustExist: true, timeout: 0 })
  try {
    return index.pragma('journal_mode = DELETE', { simple: true }) === 'delete'
  } catch (error) {
    if (isBusy(error)) return false
    throw error
  } finally {
    index.close()
  }
}

/** Does as `foldLogIn` for an index that only has to make room. One that is damaged goes with its log as it is. */
export function canMakeRoom(dbPath: string) {
  try {
    return foldLogIn(dbPath)
  } catch (error) {
    if (isDamage(error)) return true
    throw error
  }
}
