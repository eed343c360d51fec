/*
 * Checks that error code and free room together choose the message: SQLITE_IOERR_SHMSIZE with 0
 * bytes left counts as a full disk, while SQLITE_IOERR_READ with 5,000,000 gives null, a fault of
 * the index.
 */
import Database from 'better-sqlite3'
import { expect, test } from 'vitest'
import { whyOutOfReach } from './outOfReach.ts'

const FULL = expect.stringMatching(/^The disk is full/)

test.each([
  ['SQLITE_FULL', 5_000_000, FULL],
  ['SQLITE_IOERR_SHMSIZE', 0, FULL],
  ['SQLITE_IOERR_READ', 5_000_000, null],
  ['SQLITE_CANTOPEN', 5_000_000, expect.stringContaining('its own folder, /Volumes/Songs/index')],
  ['SQLITE_CORRUPT', 0, null],
])('%s with %i bytes of room', (code, room, why) => {
  const error = new Database.SqliteError('unable to open database file', code)
  expect(whyOutOfReach(error, '/Volumes/Songs/index/index.sqlite', room)).toEqual(why)
})
