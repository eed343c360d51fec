import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import Database from 'better-sqlite3'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { createOldIndex, fillEveryColumn, rowsOf, tablesOf } from '../../test/oldIndex.ts'
import { callInOwnProcess } from '../../test/ownProcess.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { CURRENT_SCHEMA_VERSION } from './migrations.ts'
import { openWorkbenchIndex } from './open.ts'
import { markAnnounced } from './outbox.ts'
import { getUserVersion } from './runMigrations.ts'
import { SCHEMA_SQL } from './schema.ts'

const UPGRADES = new URL('../../test/upgrades.ts', import.meta.url)

let path: string
let backup: string

beforeEach(() => {
  const folder = makeTempFolder('pellucrane-open-')
  onTestFinished(() => removeFolder(folder))
  path = join(folder, 'index', 'index.sqlite')
  backup = `${path}.bak`
})

function lookInto<T>(file: string, look: (index: Database.Database) => T) {
  const index = new Database(file, { readonly: true })
  try {
    return look(index)
  } finally {
    index.close()
  }
}

/** What lies beside the index, without the files of its log: a reader leaves them behind. */
const filesBeside = () => readdirSync(dirname(path)).filter((name) => !/-(wal|shm)$/.test(name))

const versionOf = (file: string) => lookInto(file, getUserVersion)

test('a new index gets its folder, all tables and no copy', () => {
  const index = openWorkbenchIndex(path)
  expect(getUserVersion(index)).toBe(CURRENT_SCHEMA_VERSION)
  expect(tablesOf(index)).toHaveLength(30)
  expect(index.pragma('journal_mode', { simple: true })).toBe('wal')
  expect(index.pragma('busy_timeout', { simple: true })).toBe(5000)
  expect(index.pragma('foreign_keys', { simple: true })).toBe(1)
  const FULL = 2
  expect(index.pragma('synchronous', { simple: true })).toBe(FULL)
  index.close()
  openWorkbenchIndex(path).close()
  expect(readdirSync(dirname(path))).toEqual(['index.sqlite'])
})

test('the copy made before an upgrade has the rows that are still in the write-ahead log', () => {
  const old = createOldIndex(path, 20)
  old.pragma('journal_mode = WAL')
  fillEveryColumn(old)
  const rows = rowsOf(old)
  writeFileSync(backup, 'an older copy')
  writeFileSync(`${backup}.1.tmp`, 'left by a process that was killed')
  writeFileSync(`${backup}.1.tmp-journal`, 'with its journal')
  writeFileSync(`${backup}.old`, 'set aside by the user')

  openWorkbenchIndex(path).close()
  old.close()
  expect(versionOf(path)).toBe(CURRENT_SCHEMA_VERSION)
  expect(versionOf(backup)).toBe(20)
  expect(lookInto(backup, rowsOf)).toEqual(rows)
  expect(filesBeside()).toEqual(['index.sqlite', 'index.sqlite.bak', 'index.sqlite.bak.old'])
})

test('an upgrade goes on without a copy when none can be made', () => {
  createOldIndex(path, 20).close()
  mkdirSync(backup)
  openWorkbenchIndex(path).close()
  expect(versionOf(path)).toBe(CURRENT_SCHEMA_VERSION)
  expect(filesBeside()).toEqual(['index.sqlite', 'index.sqlite.bak'])
})

test('an empty file becomes an index', () => {
  mkdirSync(dirname(path))
  writeFileSync(path, '')
  openWorkbenchIndex(path).close()
  expect(versionOf(path)).toBe(CURRENT_SCHEMA_VERSION)
  expect(statSync(backup).size).toBe(0)
})

test.each([
  ['at once', () => {}],
  ['and whose first opening broke off', (emptied: Database.Database) => emptied.pragma('journal_mode = WAL')],
  [
    'and whose first opening broke off at the upgrade',
    (emptied: Database.Database) => emptied.exec(SCHEMA_SQL),
  ],
])('an index that a crash emptied leaves the last copy of the library alone, opened %s', (_, breakOff) => {
  mkdirSync(dirname(path))
  const emptied = new Database(path)
  breakOff(emptied)
  emptied.close()
  writeFileSync(backup, 'the library')
  openWorkbenchIndex(path).close()
  expect(readFileSync(backup, 'utf8')).toBe('the library')
  expect(versionOf(path)).toBe(CURRENT_SCHEMA_VERSION)
})

test('the index of a newer build is refused, and opens as it is for a fresh start', () => {
  openWorkbenchIndex(path).close()
  const newer = new Database(path)
  newer.pragma('user_version = 36')
  newer.exec('DROP TABLE waveforms')
  newer.close()
  expect(() => openWorkbenchIndex(path)).toThrow('newer Pellucrane')
  expect(lookInto(path, tablesOf)).not.toContain('waveforms')
  openWorkbenchIndex(path, { acceptNewer: true }).close()
  expect(versionOf(path)).toBe(36)
  expect(existsSync(backup)).toBe(false)
})

test('a file that is no database is refused and stays as it is', () => {
  mkdirSync(dirname(path))
  const text = 'Dear diary, '.repeat(100)
  writeFileSync(path, text)
  expect(() => openWorkbenchIndex(path)).toThrow('not a database')
  expect(statSync(path).size).toBe(text.length)
})

test('a failing step takes back those before it, and the next opening tries again', () => {
  const old = createOldIndex(path, 20)
  fillEveryColumn(old)
  const rows = rowsOf(old)
  // No table can take the name of an index.
  old.exec('CREATE INDEX saved_texts ON recordings (title)')
  old.close()

  expect(() => openWorkbenchIndex(path)).toThrow('already an index named saved_texts')
  expect(versionOf(path)).toBe(20)
  expect(lookInto(path, rowsOf)).toMatchObject(rows)
  expect(lookInto(path, tablesOf)).not.toContain('takes')

  const repaired = new Database(path)
  repaired.exec('DROP INDEX saved_texts')
  repaired.close()
  openWorkbenchIndex(path).close()
  expect(versionOf(path)).toBe(CURRENT_SCHEMA_VERSION)
})

test('what a killed process left half upgraded, the next opening finishes', async () => {
  const old = createOldIndex(path, 27)
  fillEveryColumn(old)
  const rows = rowsOf(old)
  old.close()

  await expect(callInOwnProcess(UPGRADES, 'openAndBeKilled', path)).rejects.toThrow()
  // A process that ends in order takes its log with it.
  expect(existsSync(`${path}-wal`)).toBe(true)
  expect(versionOf(path)).toBe(27)

  const index = openWorkbenchIndex(path)
  expect(getUserVersion(index)).toBe(CURRENT_SCHEMA_VERSION)
  expect(rowsOf(index).takes).toMatchObject([{ ...rows.takes?.[0], family_name: 'family_title, Take 1' }])
  expect(lookInto(backup, rowsOf)).toMatchObject(rows)
  index.close()
})

test('processes that open an old index while another writes to it wait for each other', async () => {
  const old = createOldIndex(path, 20)
  old.exec('BEGIN IMMEDIATE')
  fillEveryColumn(old)
  const opened = Promise.all([1, 2, 3].map(() => callInOwnProcess(UPGRADES, 'versionOnceOpen', path)))
  await expect.poll(() => existsSync(backup)).toBe(true)
  await setTimeout(200)
  old.exec('COMMIT')
  const rows = rowsOf(old)
  old.close()

  expect(await opened).toEqual(Array(3).fill(CURRENT_SCHEMA_VERSION))
  expect(versionOf(backup)).toBe(20)
  expect(lookInto(path, rowsOf).transcripts).toMatchObject(rows.transcripts ?? [])
})

test('a library that lacks what this version added gets it, also while another process writes to it', async () => {
  const index = openWorkbenchIndex(path)
  onTestFinished(() => void index.close())
  index.exec('DROP INDEX idx_sync_outbox_source')
  index.exec('BEGIN IMMEDIATE')
  markAnnounced(index, ['memo'])
  const opened = callInOwnProcess(UPGRADES, 'versionOnceOpen', path)
  // Long enough for it to start and to meet the other's work. Where it starts later, it has nothing to wait for.
  await setTimeout(1500)
  index.exec('COMMIT')
  expect(await opened).toBe(CURRENT_SCHEMA_VERSION)
  expect(lookInto(path, (file) => file.pragma('index_info(idx_sync_outbox_source)'))).toHaveLength(2)
})
