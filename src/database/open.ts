import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'better-sqlite3'
import { runPendingMigrations } from './migrate.ts'
import { SCHEMA_SQL } from './schema.ts'

const BUSY_TIMEOUT_MS = 5000

/**
 * The library index, made or upgraded as needed. Open it for one unit of work and close it when that ends, whatever the
 * outcome: every process does the same, and SQLite's own locks are all that lies between them.
 */
export function openWorkbenchIndex(dbPath: string) {
  mkdirSync(dirname(dbPath), { recursive: true })
  const index = new Database(dbPath, { timeout: BUSY_TIMEOUT_MS })
  try {
    index.pragma('journal_mode = WAL')
    index.pragma(`busy_timeout = ${BUSY_TIMEOUT_MS}`)
    index.pragma('foreign_keys = ON')
    // SQLite's own lower() knows only ASCII, so a search for "été" would miss "Été".
    index.function('unicode_lower', { deterministic: true }, (text: unknown) =>
      typeof text === 'string' ? text.toLowerCase() : null,
    )
    index.exec(SCHEMA_SQL)
    runPendingMigrations(index)
    return index
  } catch (error) {
    index.close()
    throw error
  }
}
