import { existsSync } from 'node:fs'
import { Worker } from 'node:worker_threads'
import Database from 'better-sqlite3'
import { isBusy } from '../filesystem/holdLock.ts'

const THREAD = new URL('./backupIndexThread.js', import.meta.url)

/** Copies an index while others work with it. That takes some tenths of a second, so it's done in a thread of its own. */
export const backupIndex = (dbPath: string, copy: string) =>
  new Promise<void>((resolve, reject) => {
    const thread = new Worker(THREAD, { workerData: { dbPath, copy } })
    thread.once('error', reject)
    thread.once('exit', (code) => {
      if (code === 0) resolve()
      else reject(new Error(`The copying stopped (code ${code})`))
    })
  })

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
