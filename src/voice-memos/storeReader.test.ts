/*
 * Checks how a database of unknown layout is turned into recordings: which table is taken, how its
 * values are read, and how a recording gets its id. The stores are built from SQL in memory, so a
 * case can give its columns any name and its values any type. The last test needs real files,
 * since it is about failures to open.
 */
import { createHash } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { expect, test } from 'vitest'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import {
  coreDataTimestampToIso,
  countRecordings,
  deriveSourceId,
  readRecordings,
  voiceMemosOpenFailureMessage,
} from './storeReader.ts'

function storeOf(sql: string) {
  const store = new Database(':memory:')
  store.exec(sql)
  return store
}

/**
 * No audio is ever found here, so path and size of the file stay null. Each call builds its store
 * anew, and reading twice from the same SQL compares equal stores.
 */
const read = (sql: string, limit = 100) =>
  readRecordings(storeOf(sql), { limit, deviceId: 'test', findAudio: () => null })

// In the first case ZRECORDING scores 8 and ZCLOUDRECORDING 6, but its one row decides. In the
// second there are no rows, so 6 beats 4. ZDATE with ZTITLE makes 3, which is too little even with
// two rows. The odd name works only if its quote is doubled when the rows are counted.
test.each([
  [
    'the one with rows among equals',
    `CREATE TABLE ZRECORDING (ZDATE, ZDURATION, ZPATH, ZTITLE, ZUNIQUEID);
     CREATE TABLE ZCLOUDRECORDING (ZDATE, ZDURATION, ZPATH); INSERT INTO ZCLOUDRECORDING VALUES (1, 2, 'a')`,
    { table: 'ZCLOUDRECORDING', count: 1 },
  ],
  [
    'the better match when both are empty',
    'CREATE TABLE a (zdate, zpath); CREATE TABLE b (ZDATE, ZDURATION, ZPATH)',
    { table: 'b', count: 0 },
  ],
  [
    'not one that has too little, however many rows',
    `CREATE TABLE a (ZDATE, ZTITLE); INSERT INTO a VALUES (1, 'x'), (2, 'y');
     CREATE TABLE "odd "" name" (ZCREATIONDATE, zEncryptedPath)`,
    { table: 'odd " name', count: 0 },
  ],
  ['none', 'CREATE TABLE a (ZDATE, ZTITLE)', null],
])('the recordings table: %s', (_, sql, found) => expect(countRecordings(storeOf(sql))).toEqual(found))

test('a row becomes a recording, newest first, whatever its columns are called', () => {
  const sql = `CREATE TABLE r ("zDate", ZDURATION, ZENCRYPTEDPATH, ZIDENTIFIER, ZTITLE, ZNEW);
    INSERT INTO r VALUES (0, 12.5, 'a.m4a', ' id ', 'Old', x'00'), (1.0019, -1, '', '  ', 'New', 3)`
  const [newer, older] = read(sql)
  // The id keeps its spaces and `rawMetadata` the store's own spelling of the columns. `deleted`
  // is null because no column tells of it.
  expect(older).toEqual({
    sourceId: ' id ',
    deviceId: 'test',
    title: 'Old',
    recordedAt: '2001-01-01T00:00:00.000Z',
    durationSeconds: 12.5,
    originalRelativePath: 'a.m4a',
    resolvedBackupPath: null,
    fileSizeBytes: null,
    deleted: null,
    rawMetadata: {
      zDate: 0,
      ZDURATION: 12.5,
      ZENCRYPTEDPATH: 'a.m4a',
      ZIDENTIFIER: ' id ',
      ZTITLE: 'Old',
      ZNEW: Buffer.from([0]),
    },
  })
  // A blank id gives way to a hash, and a negative duration and an empty path become null. The
  // date is cut to whole milliseconds, not rounded: 1.0019 seconds end in .001.
  expect(newer).toMatchObject({
    sourceId: expect.stringMatching(/^composite:[0-9a-f]{64}$/),
    recordedAt: '2001-01-01T00:00:01.001Z',
    durationSeconds: null,
    originalRelativePath: null,
  })
  expect(read(sql, 1)).toEqual([newer])
  expect(read(sql, 0)).toEqual([])
})

test('damaged values are unknown ones', () => {
  // The columns have no type, so SQLite keeps the values as they are. The blob arrives as a Buffer
  // and the id as a number, and neither counts as text.
  const [record] = read(`CREATE TABLE r (ZDATE, ZDURATION, ZPATH, ZUNIQUEID);
    INSERT INTO r VALUES ('yesterday', 'long', x'2f', 5)`)
  expect(record).toMatchObject({ recordedAt: null, durationSeconds: null, originalRelativePath: null })
  expect(record?.sourceId).toMatch(/^composite:/)
})

// In a date column anything but NULL means deleted, even 0. ZDELETED goes by JavaScript's truth,
// where 0 and empty text are false, but an empty blob is a Buffer and so true.
test.each([
  ['ZTRASHEDDATE', '0, NULL', [true, false]],
  ['ZEVICTIONDATE', '0, NULL', [true, false]],
  ['ZDELETED', `0, 1, NULL, '', 'yes', x''`, [false, true, null, false, true, true]],
])('what %s says of being deleted', (column, values, deleted) => {
  const rows = values.split(',').map((value) => `(1, 'a', ${value})`)
  const records = read(`CREATE TABLE r (ZDATE, ZPATH, ${column}); INSERT INTO r VALUES ${rows.join(',')}`)
  expect(records.map((record) => record.deleted)).toEqual(deleted)
})

// The bounds are the first second of 1980 (-662774400 + 978307200 = 315532800) and the last of
// 2200. The last three make an invalid Date, whose year is NaN and fails both comparisons, so
// `toISOString`, which would throw, isn't reached.
test.each([
  [-662_774_400, '1980-01-01T00:00:00.000Z'],
  [-662_774_401, null],
  [6_311_347_199.9999, '2200-12-31T23:59:59.999Z'],
  [6_311_347_200, null],
  [1e300, null],
  [Number.NaN, null],
  [Number.POSITIVE_INFINITY, null],
])('Core Data date %d is %j', (seconds, iso) => expect(coreDataTimestampToIso(seconds)).toBe(iso))

test('a recording without an id of its own is known by its facts, for good', () => {
  const facts = {
    originalRelativePath: 'ä.m4a',
    recordedAt: '2026-01-01T00:00:00.000Z',
    durationSeconds: 12.5,
  }
  // The text is spelled out here, so a change to the order, the separators or the empty last place
  // fails the test instead of giving known recordings new ids.
  const hash = createHash('sha256').update('ä.m4a|2026-01-01T00:00:00.000Z|12.5|', 'utf8').digest('hex')
  expect(deriveSourceId(' ', facts)).toBe(`composite:${hash}`)
  expect(deriveSourceId(' X ', facts)).toBe(' X ')
})

test('a broken copy of the app is not blamed on a missing permission', () =>
  withTempFolder('pellucrane-store-', (folder) => {
    const failure = (open: () => unknown) => {
      try {
        open()
      } catch (error) {
        return voiceMemosOpenFailureMessage(error)
      }
      return null
    }
    // Loading this file as a native module fails before SQLite is asked for the store. The second
    // attempt gets as far as SQLite, which may not create the missing file when read-only.
    const component = join(folder, 'component.node')
    writeFileSync(component, 'not a library')
    const store = join(folder, 'no.db')
    expect(failure(() => new Database(store, { nativeBinding: component }))).toContain(
      "Full Disk Access isn't the problem. Download Pellucrane again from https://",
    )
    expect(failure(() => new Database(store, { readonly: true }))).toMatch(
      /^Full Disk Access is needed .* \(unable to open database file\)$/,
    )
  }))
