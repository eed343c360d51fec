/*
 * Puts an index and a stamp of chosen versions on disk, runs checkStartup, and compares both the
 * verdict and what the files hold afterwards. A good verdict normally means an upgraded index and
 * a fresh stamp; a refusal or a failed upgrade must leave both as they were. Failures are brought
 * about by swapping the last migration step in the shared list, so the real opening code runs up
 * to that point.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'better-sqlite3'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { makeCrashedIndex } from '../../test/crashedIndex.ts'
import { createOldIndex } from '../../test/oldIndex.ts'
import { CURRENT_SCHEMA_VERSION, MIGRATIONS } from '../database/migrations.ts'
import { openWorkbenchIndex } from '../database/open.ts'
import { setUserVersion } from '../database/runMigrations.ts'
import { getTitleSuggestion } from '../database/titleSuggestions.ts'
import { WORKBENCH_HOME, WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import { readProfileStamp, writeProfileStamp } from './stamp.ts'
import { checkStartup, readIndexSchemaVersion } from './startupVerdict.ts'

const NOW = CURRENT_SCHEMA_VERSION
const newer = (profileAppVersion: string | null, profileSchemaVersion: number) => ({
  kind: 'newer-profile',
  profileAppVersion,
  profileSchemaVersion,
  currentSchemaVersion: NOW,
})

beforeEach(() => removeFolder(WORKBENCH_HOME))

/**
 * The tables are of the current schema whatever the number says; only the version is overwritten,
 * which is what the verdict reads.
 */
function makeIndex(version: number) {
  const index = openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)
  setUserVersion(index, version)
  index.close()
}

// The higher of the two versions decides. A stamp at 12 beside a current index is fine, while a
// stamp one ahead is enough to refuse a current index. Without a stamp, the newer app's version is
// unknown, hence null.
test.each([
  { index: null, stamp: null, verdict: { kind: 'ok' } },
  { index: NOW, stamp: 12, verdict: { kind: 'ok' } },
  { index: NOW, stamp: NOW + 1, verdict: newer('9.0.0', NOW + 1) },
  { index: NOW + 2, stamp: null, verdict: newer(null, NOW + 2) },
])('an index at $index with a stamp at $stamp: $verdict.kind', ({ index, stamp, verdict }) => {
  if (index !== null) makeIndex(index)
  if (stamp !== null) writeProfileStamp({ appVersion: '9.0.0', schemaVersion: stamp })
  const before = readProfileStamp()
  expect(checkStartup()).toEqual(verdict)
  if (verdict.kind === 'ok') {
    // Holds for the first row too: where there was no index, opening it made one.
    expect(readIndexSchemaVersion(WORKBENCH_INDEX_DB_PATH)).toBe(NOW)
    expect(readProfileStamp()).toMatchObject({ schemaVersion: NOW, firstUseComplete: false })
  } else {
    // A refusal comes before anything is opened for writing, so neither the index nor the stamp
    // may have moved.
    expect(readIndexSchemaVersion(WORKBENCH_INDEX_DB_PATH)).toBe(index)
    expect(readProfileStamp()).toEqual(before)
  }
})

/**
 * The step is changed in the list that the migrations run from, so it must be mended or later
 * tests would fail on it. That happens when the test ends; the returned function does it sooner,
 * for tests that go on to a working upgrade.
 */
function failLastStep(error: Error) {
  const [last] = MIGRATIONS.slice(-1)
  if (!last) throw new Error('no steps')
  const { up } = last
  const mend = () => {
    last.up = up
  }
  onTestFinished(mend)
  last.up = () => {
    throw error
  }
  return mend
}

test('an upgrade that fails leaves the index as it was and names its copy', () => {
  failLastStep(new Error('disk I/O error'))
  createOldIndex(WORKBENCH_INDEX_DB_PATH, 20).close()
  const backupPath = `${WORKBENCH_INDEX_DB_PATH}.bak`
  // A copy is named only if the index was older than this build and the .bak file exists; at 20,
  // both hold.
  expect(checkStartup()).toEqual({ kind: 'migration-failed', backupPath })
  expect(readIndexSchemaVersion(WORKBENCH_INDEX_DB_PATH)).toBe(20)
  expect(readIndexSchemaVersion(backupPath)).toBe(20)
  // The stamp is written after a successful upgrade only, so it can't claim a schema that the
  // index hasn't reached.
  expect(readProfileStamp()).toBeNull()
})

test('a library that a full disk keeps shut needs no other build, only room', () => {
  const makeRoom = failLastStep(new Database.SqliteError('database or disk is full', 'SQLITE_FULL'))
  createOldIndex(WORKBENCH_INDEX_DB_PATH, 20).close()
  // The full disk surfaces as an OutOfReachError, for which checkStartup hands on the verdict of
  // the versions. The missing stamp below shows that no upgrade went through.
  expect(checkStartup()).toEqual({ kind: 'ok' })
  expect(readProfileStamp()).toBeNull()
  // The reason isn't lost: whoever opens the library next gets it.
  expect(() => openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)).toThrow(/^The disk is full/)
  makeRoom()
  openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH).close()
  expect(readIndexSchemaVersion(WORKBENCH_INDEX_DB_PATH)).toBe(NOW)
})

test('a file that is no index stays as it is', () => {
  mkdirSync(dirname(WORKBENCH_INDEX_DB_PATH), { recursive: true })
  writeFileSync(WORKBENCH_INDEX_DB_PATH, 'a letter to my brother')
  // No version could be read from the file, so no upgrade began and there is no copy to name.
  expect(checkStartup()).toEqual({ kind: 'migration-failed', backupPath: null })
  expect(readFileSync(WORKBENCH_INDEX_DB_PATH, 'utf8')).toBe('a letter to my brother')
})

test('an index put back from a backup is not ruined by the log that a crash of the later one left', () => {
  const path = WORKBENCH_INDEX_DB_PATH
  const { backup, later, changes, putBack } = makeCrashedIndex(path)
  // SQLite plays a write-ahead log into the main file it finds beside it, so the same log is right
  // for one of these files and ruinous for the other.
  const startWith = (main: Buffer) => {
    putBack(main)
    expect(checkStartup()).toEqual({ kind: 'ok' })
    const opened = openWorkbenchIndex(path)
    expect(opened.pragma('integrity_check', { simple: true })).toBe('ok')
    const titles = ['memo-0', 'memo-950'].map(
      (id) => getTitleSuggestion(opened, id)?.suggestedTitle?.split(' ')[0],
    )
    opened.close()
    return titles
  }
  // Beside its own file the log still counts.
  expect(startWith(later)).toEqual(['Later', 'Last'])
  // The older file comes up with its own title and knows nothing of memo-950: the log was not
  // played into it.
  expect(startWith(backup)).toEqual(['Old', undefined])
  // The log is kept under another name, byte for byte, not deleted.
  expect(readFileSync(`${path}-wal.unused`)).toEqual(changes)
})
