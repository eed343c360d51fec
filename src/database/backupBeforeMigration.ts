import {
  closeSync,
  copyFileSync,
  fsyncSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs'
import { basename, dirname, join } from 'node:path'
import Database from 'better-sqlite3'
import type { ReadableIndex } from './access.ts'
import { CURRENT_SCHEMA_VERSION } from './migrations.ts'
import { getUserVersion } from './runMigrations.ts'

/** SQLite doesn't wait until its copy has reached the disk. */
function flush(path: string) {
  const file = openSync(path, 'r+')
  fsyncSync(file)
  closeSync(file)
}

/** A process that was killed while copying leaves a half copy, as large as the library. */
function removeUnfinishedCopies(backup: string) {
  const folder = dirname(backup)
  const ours = basename(backup)
  for (const name of readdirSync(folder)) {
    // Anything else beside it, such as a copy that the user set aside, isn't ours.
    if (name.startsWith(ours) && /^\.\d+\.tmp(-journal)?$/.test(name.slice(ours.length)))
      rmSync(join(folder, name), { force: true })
  }
}

/** Whether there is anything to keep. An opening that breaks off leaves a first page in a new index, or all of its tables. */
function holdsRows(index: ReadableIndex) {
  const tables = index
    .prepare<[], string>("SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'")
    .pluck()
    .all()
  return tables.some((table) => index.prepare(`SELECT 1 FROM "${table}" LIMIT 1`).get())
}

/**
 * Keeps an index that is about to be upgraded as `<path>.bak`. SQLite makes the copy, since the file alone lacks the
 * rows that are still in the write-ahead log.
 */
export function backupIndexBeforeMigration(dbPath: string) {
  const backup = `${dbPath}.bak`
  const unfinished = `${backup}.${process.pid}.tmp`
  const source = new Database(dbPath, { readonly: true, fileMustExist: true })
  try {
    // An index that a crash emptied must not replace the last copy that still holds the library.
    if (!holdsRows(source) && (statSync(backup, { throwIfNoEntry: false })?.size ?? 0) > 0) return
    rmSync(unfinished, { force: true })
    if (statSync(dbPath).size === 0) copyFileSync(dbPath, unfinished)
    else source.prepare('VACUUM INTO ?').run(unfinished)
    // Another process may have upgraded the index meanwhile: the copy it made is the one from before.
    if (getUserVersion(source) >= CURRENT_SCHEMA_VERSION) return
    flush(unfinished)
    renameSync(unfinished, backup)
    removeUnfinishedCopies(backup)
  } finally {
    source.close()
    rmSync(unfinished, { force: true })
  }
}
