import { existsSync, mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'better-sqlite3'
import { APP_DISPLAY_NAME } from '../app/product.ts'
import { isBusy } from '../filesystem/holdLock.ts'
import { backupIndexBeforeMigration } from './backupBeforeMigration.ts'
import { CURRENT_SCHEMA_VERSION } from './migrations.ts'
import { OutOfReachError, whyOutOfReach } from './outOfReach.ts'
import { getUserVersion, runPendingMigrations } from './runMigrations.ts'
import { SCHEMA_SQL } from './schema.ts'
import { withTransaction } from './transaction.ts'

const BUSY_TIMEOUT_MS = 5000

/** The file's first switch to write-ahead logging fails at once, whatever the timeout, when another process uses it. */
function switchToWriteAheadLog(index: Database.Database) {
  const deadline = Date.now() + BUSY_TIMEOUT_MS
  for (;;) {
    try {
      index.pragma('journal_mode = WAL')
      return
    } catch (error) {
      if (!isBusy(error) || Date.now() > deadline) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 20)
    }
  }
}

function keepBackup(dbPath: string) {
  try {
    backupIndexBeforeMigration(dbPath)
  } catch {
    // A full disk must not keep the library shut: the upgrade is all or nothing, and an older copy stays.
  }
}

/** SQLite's own lower() leaves every letter beyond ASCII as it is. */
const unicodeLower = (text: unknown) => (typeof text === 'string' ? text.toLowerCase() : null)

/** The window answers with its own screen; everyone else says this. */
export class NewerLibraryError extends Error {
  override name = 'NewerLibraryError'

  constructor() {
    super(
      `This library was made by a newer ${APP_DISPLAY_NAME}, so this one changes nothing in it. Get the latest version to open it.`,
    )
  }
}

/** Mostly the script finds everything in place. In one transaction it reads once, not once a statement. */
function addWhatIsMissing(index: Database.Database) {
  const runScript = index.transaction(() => index.exec(SCHEMA_SQL))
  try {
    runScript.deferred()
  } catch (error) {
    // Something is missing, and a read that turns into a write never waits for another process.
    if (!isBusy(error)) throw error
    runScript.immediate()
  }
}

function openIndex(dbPath: string, acceptNewer: boolean) {
  mkdirSync(dirname(dbPath), { recursive: true })
  const isNew = !existsSync(dbPath)
  const index = new Database(dbPath, { timeout: BUSY_TIMEOUT_MS })
  try {
    const version = getUserVersion(index)
    if (version > CURRENT_SCHEMA_VERSION && !acceptNewer) throw new NewerLibraryError()
    const isOld = version < CURRENT_SCHEMA_VERSION
    if (isOld && !isNew) keepBackup(dbPath)
    switchToWriteAheadLog(index)
    // The binding's own choice lets a power cut take changes that were confirmed while another process had the index open.
    index.pragma('synchronous = FULL')
    index.pragma('foreign_keys = ON')
    index.function('unicode_lower', { deterministic: true }, unicodeLower)
    if (isOld) {
      withTransaction(index, () => index.exec(SCHEMA_SQL))
      runPendingMigrations(index)
    } else addWhatIsMissing(index)
    return index
  } catch (error) {
    index.close()
    throw error
  }
}

/**
 * The library index, made or upgraded as needed. One that a newer version wrote is left alone: only a fresh start, which
 * empties it, may pass `acceptNewer`. Open it for one unit of work and close it when that ends, whatever the
 * outcome: every process does the same, and SQLite's own locks are all that lies between them.
 */
export function openWorkbenchIndex(dbPath: string, { acceptNewer = false } = {}) {
  try {
    return openIndex(dbPath, acceptNewer)
  } catch (error) {
    const why = whyOutOfReach(error, dbPath)
    throw why === null ? error : new OutOfReachError(why, { cause: error })
  }
}
