/*
 * Checks that giving a recording a name changes exactly one row or nothing at all, and what is
 * left behind when it is refused. The tests put a store at `storePath`, note its content or its
 * bytes, call `writeTitleToSyncedStore` and compare. The store and the backups folder lie at fixed
 * paths that the tests share, so what one leaves must be gone before the next counts or compares.
 * `useStandIns` comes first in the tests, before anything asks whether Voice Memos runs.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { contentOf, makeMemoStore, storePath } from '../../../test/memoStore.ts'
import { useStandIns } from '../../../test/standIns.ts'
import { WORKBENCH_BACKUPS_DIR } from '../../filesystem/paths.ts'
import { removeFolder } from '../../filesystem/tempFolder.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../syncedStore.ts'
import { writeTitleToSyncedStore } from './writeBack.ts'

afterEach(() => removeFolder(WORKBENCH_BACKUPS_DIR))

/**
 * The folder comes into being with the first backup, so a missing one counts as no backups.
 */
const backups = () => (existsSync(WORKBENCH_BACKUPS_DIR) ? readdirSync(WORKBENCH_BACKUPS_DIR) : [])

/** The store with its log, to the byte. */
const files = () => [storePath, `${storePath}-wal`].map((path) => readFileSync(path, 'base64'))

/**
 * The connection stays open until the test ends. A transaction begun in `sql` thus keeps its lock
 * during the write, and the log that `files` reads isn't removed, as it would be when the last
 * connection closes.
 */
function openStore(sql: string) {
  mkdirSync(SYNCED_STORE_RECORDINGS_DIR, { recursive: true })
  const store = new Database(storePath)
  onTestFinished(() => {
    store.close()
    removeFolder(SYNCED_STORE_RECORDINGS_DIR)
  })
  store.exec(sql)
}

test('one row gets its name, after a backup of all that was there, also while another program reads', async () => {
  useStandIns()
  await makeMemoStore(['New Recording 3', 'New Recording 2', 'New Recording'])
  const before = contentOf()
  // BEGIN alone takes no lock. The SELECT starts the read, which then lasts through backup and
  // update.
  openStore('BEGIN; SELECT count(*) FROM ZCLOUDRECORDING')

  const done = await writeTitleToSyncedStore({ sourceId: 'memo-2', title: ' Harbour; "DROP" ' })
  expect(done).toEqual({
    sourceId: 'memo-2',
    previousTitle: 'New Recording',
    newTitle: 'Harbour; "DROP"',
    table: 'ZCLOUDRECORDING',
    titleColumn: 'ZENCRYPTEDTITLE',
    sortColumn: 'ZCUSTOMLABELFORSORTING',
    changes: 1,
    backupPath: expect.stringMatching(/CloudRecordings-\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z\.db$/),
  })
  // Comparing the whole listing also shows that the `unfinished-` folder is gone from beside the
  // backup.
  expect(backups().map((name) => join(WORKBENCH_BACKUPS_DIR, name))).toEqual([done.backupPath])
  expect(contentOf(done.backupPath)).toEqual(before)
  const named = { ZENCRYPTEDTITLE: 'Harbour; "DROP"', ZCUSTOMLABELFORSORTING: 'Harbour; "DROP"' }
  // Everything but these two columns of this one row must be as before, in the other tables too.
  const rows = before.ZCLOUDRECORDING?.map((row) => (row.ZUNIQUEID === 'memo-2' ? { ...row, ...named } : row))
  expect(contentOf()).toEqual({ ...before, ZCLOUDRECORDING: rows })
})

const WAL = 'PRAGMA journal_mode = WAL;'
const filled = (columns: string, ...rows: string[]) =>
  `${WAL} CREATE TABLE r (${columns}); INSERT INTO r VALUES ${rows.join(', ')}`

// ZDATE with ZTITLE scores 2 + 1 = 3 in `scoreTable`, below the 4 that a recordings table needs;
// ZDATE with ZPATH just reaches it. `MEMO-1` isn't found because SQLite compares text by case. The
// doubled id gets as far as the UPDATE, whose two changes are undone when the transaction throws.
test.each([
  [
    'of an unknown layout',
    `${WAL} CREATE TABLE r (ZDATE, ZTITLE)`,
    'No recordings table found in synced store DB',
  ],
  [
    'that gives its recordings no ids',
    filled('ZDATE, ZPATH, ZTITLE', "(1, 'a', 'Old')"),
    'Table r has no unique-id column; cannot target a row safely',
  ],
  [
    'without titles',
    filled('ZDATE, ZPATH, ZUNIQUEID', "(1, 'a', 'memo-1')"),
    'Table r has no title column; cannot write back',
  ],
  [
    'that has no such recording',
    filled('ZDATE, ZPATH, ZUNIQUEID, ZTITLE', "(1, 'a', 'MEMO-1', 'Old')"),
    'No synced-store row with unique id memo-1',
  ],
  [
    'that has the recording twice',
    filled('ZDATE, ZPATH, ZUNIQUEID, ZTITLE', "(1, 'a', 'memo-1', 'Old')", "(2, 'b', 'memo-1', 'Old')"),
    'Expected exactly 1 row to change, got 2; rolling back',
  ],
  [
    'into which another program writes',
    `${filled('ZDATE, ZPATH, ZUNIQUEID, ZTITLE', "(1, 'a', 'memo-1', 'Old')")}; BEGIN IMMEDIATE`,
    'database is locked',
  ],
])('a store %s is left as it is', async (_, sql, message) => {
  useStandIns()
  openStore(sql)
  const before = files()
  await expect(writeTitleToSyncedStore({ sourceId: 'memo-1', title: 'Harbour' })).rejects.toThrow(message)
  expect(files()).toEqual(before)
  // The backup is made before the row is looked for, so a refused write leaves one too.
  expect(backups()).toHaveLength(1)
})

test('a store without the recording is only read, so its log stays what Voice Memos left', async () => {
  useStandIns()
  await makeMemoStore(['New Recording 2', 'New Recording'])
  const before = files()
  await expect(writeTitleToSyncedStore({ sourceId: 'memo-9', title: 'Harbour' })).rejects.toThrow('memo-9')
  expect(files()).toEqual(before)
})

test('Voice Memos is asked to quit, and while it runs on its store is left alone', async () => {
  const { state } = useStandIns()
  await makeMemoStore(['New Recording'])
  const before = contentOf()
  // The app's state is two files here: `memos.running` says that it runs, and `memos.stays` keeps
  // it running when asked to quit.
  writeFileSync(join(state, 'memos.running'), '')
  writeFileSync(join(state, 'memos.stays'), '')
  let now = Date.now()
  // Each look at the clock moves it on by 3 seconds. Counted from the look that sets the deadline
  // at 5000, the checks come at 3000 and 6000, so the second gives up after a single real wait of
  // 200 ms.
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => (now += 3000))
  const write = () => writeTitleToSyncedStore({ sourceId: 'memo-0', title: 'Harbour' })
  await expect(write()).rejects.toThrow('Voice Memos is still running. Quit it first, then retry.')
  clock.mockRestore()
  expect(contentOf()).toEqual(before)
  // The app is checked before the copy is made, so this refusal leaves no backup.
  expect(backups()).toEqual([])

  removeFolder(join(state, 'memos.stays'))
  await write()
  expect(existsSync(join(state, 'memos.running'))).toBe(false)
  expect(contentOf().ZCLOUDRECORDING).toMatchObject([{ ZENCRYPTEDTITLE: 'Harbour' }])
})

test('nothing is written when Voice Memos was opened again while the backup was made', async () => {
  const mac = useStandIns()
  await makeMemoStore(['New Recording'])
  const before = contentOf()
  // Answers that the app runs as soon as the backups folder exists: not at the first check, but at
  // the second, which neither asks it to quit nor waits. This needs the folder to be missing at
  // the start, which the clean-up after each test sees to.
  mac.replace('osascript', `ls '${WORKBENCH_BACKUPS_DIR}' > /dev/null 2>&1 && echo true || echo false`)
  await expect(writeTitleToSyncedStore({ sourceId: 'memo-0', title: 'Harbour' })).rejects.toThrow(
    'still running',
  )
  expect(backups()).toHaveLength(1)
  expect(contentOf()).toEqual(before)
})
