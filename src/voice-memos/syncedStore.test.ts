/*
 * Checks what `SyncedStoreSource` and `touchSyncedStore` answer for a store that is whole,
 * missing, damaged or can't be opened. The whole one is a sample library that two tests share and
 * may only read; the other tests build a folder of their own. Listing throws when a store is there
 * but can't be read, while `inspect` reports the same failure in its notes.
 */
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from 'vitest'
import { makeSampleLibrary, type SampleRecording } from '../../scripts/sample-library/sampleLibrary.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { readEmbeddedTranscriptFile } from './embeddedTranscript.ts'
import { voiceMemosName } from './memoNames.ts'
import { SyncedStoreSource, syncedStoreDbPath, touchSyncedStore } from './syncedStore.ts'

/**
 * Call it within a running test, for `onTestFinished` works only there. The shared library below
 * is therefore removed by `afterAll`.
 */
function testFolder() {
  const folder = makeTempFolder('pellucrane-store-')
  onTestFinished(() => removeFolder(folder))
  return folder
}

describe('a store as Voice Memos leaves it', () => {
  const parent = makeTempFolder('pellucrane-library-')
  const folder = join(parent, 'Recordings')
  // Made before the library exists, so the constructor must not look for a store yet.
  const source = new SyncedStoreSource(folder)
  let made: SampleRecording[]
  beforeAll(async () => {
    made = await makeSampleLibrary({ folder })
  })
  afterAll(() => removeFolder(parent))

  test('lists every recording with its name, its file and its words, and changes nothing', async () => {
    // The log is compared as well, because a reader that moved its content into the main file
    // would change both.
    const files = [syncedStoreDbPath(folder), `${syncedStoreDbPath(folder)}-wal`]
    const before = files.map((file) => readFileSync(file))
    const recordings = await source.listRecordings()
    expect(files.map((file) => readFileSync(file))).toEqual(before)

    // `words` is null for a recording without a file and undefined for a file without a
    // transcript, and `toEqual` tells the two apart within `expected` too. Promise.all keeps the
    // order, so the order of the list is checked along with its content.
    const found = recordings.map(async (recording) => ({
      id: recording.sourceId,
      title: voiceMemosName(recording),
      path: await source.resolveAudio(recording),
      size: recording.fileSizeBytes,
      trashed: recording.deleted,
      words:
        recording.resolvedBackupPath &&
        (await readEmbeddedTranscriptFile(recording.resolvedBackupPath))?.text,
    }))
    const expected = made.map(({ id, title, path, trashed, hasTranscript, spokenText }) => ({
      id,
      title,
      path,
      size: path && readFileSync(path).length,
      trashed,
      words: path && (hasTranscript ? spokenText : undefined),
    }))
    expect(await Promise.all(found)).toEqual(expected)
  })

  test('is described with what it lacks', async () => {
    // The numbers belong together: 12 rows less 10 audio files leave the 2 records without one. A
    // change to the sample library changes all three.
    expect(await source.inspect()).toEqual({
      ok: true,
      backupPath: folder,
      hasManifestDb: true,
      hasManifestPlist: false,
      hasStatusPlist: false,
      hasInfoPlist: false,
      isEncrypted: false,
      voiceMemoDomainFound: true,
      voiceMemoRecordCount: 12,
      notes: [
        `Synced store at ${folder}`,
        '10 audio file(s) (.m4a/.qta) present in the store.',
        'Recordings table identified as "ZCLOUDRECORDING" with 12 row(s).',
        '2 record(s) have no local audio file (trashed, cloud-evicted, or superseded).',
      ],
    })
    expect(touchSyncedStore(folder)).toEqual({ attempted: true, readable: true })
  })
})

test('only files within the store are its recordings, and twenty are listed unless more are asked for', async () => {
  // The store is one level down, so that `../outside.m4a` is a real file outside it, yet still in
  // the folder that is removed.
  const folder = join(testFolder(), 'store')
  mkdirSync(join(folder, 'sub'), { recursive: true })
  const outside = join(folder, '..', 'outside.m4a')
  for (const file of [outside, join(folder, 'inside.m4a')]) writeFileSync(file, 'sound')
  const store = new Database(syncedStoreDbPath(folder))
  store.exec('CREATE TABLE r (ZDATE, ZPATH)')
  const insert = store.prepare('INSERT INTO r VALUES (?, ?)')
  // Only the first may be found. The next two lead to a file that exists outside, by a relative
  // and an absolute path; `.` and `sub` are folders. Node throws on a path with a null character,
  // and 5000 characters are too long for a file name, so these two must count as having no file
  // instead of ending the whole list.
  const paths = [
    'inside.m4a',
    '../outside.m4a',
    outside,
    '.',
    'sub',
    'gone.m4a',
    'in\0side.m4a',
    'x'.repeat(5000),
  ]
  // The dates fall from 0 to -29, so the rows are already newest first and the eight paths above
  // are among the twenty listed. With rising dates they would be cut off unchecked. The other 22
  // rows have no path.
  for (let date = 0; date < 30; date++) insert.run(-date, paths[date] ?? null)
  store.close()

  const source = new SyncedStoreSource(folder)
  const recordings = await source.listRecordings()
  expect(recordings).toHaveLength(20)
  expect(recordings.flatMap(({ resolvedBackupPath }) => resolvedBackupPath ?? [])).toEqual([
    join(folder, 'inside.m4a'),
  ])
  expect(await source.listRecordings({ limit: 5000 })).toHaveLength(30)
})

test('a Mac without Voice Memos has an empty store', async () => {
  const folder = join(testFolder(), 'missing')
  const source = new SyncedStoreSource(folder)
  expect(await source.listRecordings()).toEqual([])
  expect(await source.inspect()).toMatchObject({
    ok: false,
    hasManifestDb: false,
    voiceMemoDomainFound: false,
  })
  // Nothing is there to be opened, so no attempt is made, unlike with a folder that can't be
  // looked for.
  expect(touchSyncedStore(folder)).toEqual({ attempted: false, readable: false })
})

// `readable` can be true although the store can't be opened: with only the log blocked, the main
// file can still be read, but listing fails all the same.
test.each([
  ['the database', '', false],
  ['its log', '-wal', true],
])('says what to do when %s can be seen but not opened', async (_, suffix, readable) => {
  const folder = testFolder()
  const path = syncedStoreDbPath(folder)
  if (suffix) {
    const store = new Database(path)
    // WAL mode is recorded in the database file, so whoever opens it next needs the log. Closing
    // the last connection removes the log, which frees its name for the folder made below.
    store.exec('PRAGMA journal_mode = WAL; CREATE TABLE r (ZDATE, ZPATH)')
    store.close()
  }
  // A folder in its place refuses to be opened by anyone, root included.
  mkdirSync(`${path}${suffix}`)
  const source = new SyncedStoreSource(folder)
  await expect(source.listRecordings()).rejects.toThrow(/^Full Disk Access is needed/)
  expect(await source.inspect()).toMatchObject({
    ok: false,
    hasManifestDb: true,
    notes: [
      expect.anything(),
      expect.anything(),
      expect.stringMatching(/^Failed to open CloudRecordings.db read-only: /),
    ],
  })
  expect(touchSyncedStore(folder)).toEqual({ attempted: true, readable })
})

test('one that the app may not even look for is tried all the same, or macOS would not list the app', async () => {
  const folder = join(testFolder(), 'Recordings')
  // What lies behind a link to itself can't be looked for by anyone, root included.
  symlinkSync(folder, folder)
  // `existsSync` would say false here just as for a missing folder, so the kind of error has to
  // decide: too many links is not the same as nothing there.
  expect(touchSyncedStore(folder)).toEqual({ attempted: true, readable: false })
  await expect(new SyncedStoreSource(folder).listRecordings()).rejects.toThrow(/^Full Disk Access is needed/)
})

test('a damaged store is not blamed on a missing permission', async () => {
  const folder = testFolder()
  // The text must not be empty, since SQLite takes a file of no bytes for a new, empty database.
  // These 1100 bytes fill the place of the header with something else.
  writeFileSync(syncedStoreDbPath(folder), 'no database'.repeat(100))
  // The pattern is anchored at both ends, so SQLite's own message must come through with no advice
  // about access around it.
  await expect(new SyncedStoreSource(folder).listRecordings()).rejects.toThrow(/^file is not a database$/)
})
