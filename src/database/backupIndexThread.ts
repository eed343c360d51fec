import { workerData } from 'node:worker_threads'
import Database from 'better-sqlite3'
import { errorMessage } from '../shared/errorMessage.ts'
import { foldLogIn } from './indexFiles.ts'

// The thread that copies an index. It ends when the copy is on the disk.

const BUSY_TIMEOUT_MS = 5000
/** More than any index has. Copied a few at a time, it would begin anew with each change that others make. */
const ALL_PAGES = 2 ** 31 - 1

async function backupIndex({ dbPath, copy }: { dbPath: string; copy: string }) {
  const source = new Database(dbPath, { readonly: true, fileMustExist: true, timeout: BUSY_TIMEOUT_MS })
  try {
    await source.backup(copy, { progress: () => ALL_PAGES })
  } finally {
    source.close()
  }
  // Else whoever reads the copy would put a log beside it.
  try {
    foldLogIn(copy)
  } catch (error) {
    // SQLite doesn't say on which of the two disks it was.
    throw Object.assign(error as Error, { path: copy })
  }
}

try {
  await backupIndex(workerData)
} catch (error) {
  // An error of a class that isn't Node's own arrives without its message and code.
  throw Object.assign(new Error(errorMessage(error)), error)
}
