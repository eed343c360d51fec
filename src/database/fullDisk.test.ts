/*
 * Gives `isFullDisk` SQLite errors together with a made-up amount of free room, so the outcome
 * doesn't hang on the disk the test runs on.
 */
import Database from 'better-sqlite3'
import { expect, test } from 'vitest'
import { isFullDisk } from './fullDisk.ts'

test.each([
  ['SQLITE_FULL', 5_000_000, true],
  ['SQLITE_IOERR_SHMSIZE', 0, true],
  ['SQLITE_IOERR_READ', 5_000_000, false],
  ['SQLITE_CORRUPT', 0, false],
])('%s with %i bytes of room comes of a full disk: %s', (code, room, isFull) => {
  expect(isFullDisk(new Database.SqliteError('disk I/O error', code), 'index.sqlite', room)).toBe(isFull)
})
