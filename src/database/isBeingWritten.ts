import Database from 'better-sqlite3'
import { isBusy } from '../filesystem/holdLock.ts'

/** Whether somebody else writes to the index just now, so that a change would have to wait. Nothing is written to find out. */
export function isBeingWritten(dbPath: string) {
  let index: Database.Database | undefined
  try {
    index = new Database(dbPath, { fileMustExist: true, timeout: 0 })
    index.exec('BEGIN IMMEDIATE; ROLLBACK')
    return false
  } catch (error) {
    // What else is wrong with it is told to whoever opens it for their work.
    return isBusy(error)
  } finally {
    index?.close()
  }
}
