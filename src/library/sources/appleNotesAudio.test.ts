/*
 * Runs the Apple Notes source over a folder tree that each test builds on disk, and checks which
 * files it takes, how it dates them and which failures it bears. The files hold text instead of
 * sound, since being listed takes no more than a fitting name and enough bytes. The id cache lies
 * in the same temporary home, so nothing carries over from one test to the next.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { makeTempFolder, removeFolder } from '../../filesystem/tempFolder.ts'
import { AppleNotesSource } from './appleNotesAudio.ts'
import { hashFileContents } from './audioFiles.ts'

let home: string
let root: string

beforeEach(() => {
  home = makeTempFolder('pellucrane-notes-')
  onTestFinished(() => removeFolder(home))
  // Named but not made: `put` makes it along with the first file, and the last test needs it to be
  // missing.
  root = join(home, 'audio')
})

/**
 * Repeating the name passes the minimum of 1024 bytes, as `loose.m4a` gives 9 × 200 = 1800, and
 * gives each file contents and a hash of its own.
 */
function put(name: string, content = name.repeat(200)) {
  const path = join(root, name)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
  return path
}

const source = (hashFile = hashFileContents) => new AppleNotesSource(root, join(home, 'ids.json'), hashFile)

test('attachments are dated by their name, then by their note, then by their file', async () => {
  const path = put('note-1/chorus.m4a')
  put('note-1/2020-02-03 verse.m4a')
  put('note-1/.note.json', '{"noteId": "x-coredata://1", "createdAt": "2018-01-02T03:04:05Z"}')
  put('note-2/hum.m4a')
  put('note-2/.note.json', '{"createdAt": "once upon a time"}')
  put('note-3/riff.m4a')
  // From here on nothing is listed: a file too deep, a hidden one, one in a hidden folder and one
  // outside any note.
  put('note-3/deeper/lost.m4a')
  put('note-3/.hidden.m4a')
  put('.trash/old.m4a')
  put('loose.m4a')

  const records = await source().listRecordings()
  // The order is that of the paths, not of the dates. The last two notes give no usable date, so
  // the time of the file just written counts.
  expect(records.map((record) => [record.originalRelativePath, record.recordedAt?.slice(0, 4)])).toEqual([
    ['note-1/2020-02-03 verse.m4a', '2020'],
    ['note-1/chorus.m4a', '2018'],
    ['note-2/hum.m4a', `${new Date().getUTCFullYear()}`],
    ['note-3/riff.m4a', `${new Date().getUTCFullYear()}`],
  ])
  expect(records[1]).toMatchObject({
    sourceId: `anote-${(await hashFileContents(path)).slice(0, 32)}`,
    deviceId: 'apple-notes',
    title: 'chorus',
    recordedAt: '2018-01-02T03:04:05.000Z',
    resolvedBackupPath: path,
    rawMetadata: {
      appleNotes: true,
      noteIdDir: 'note-1',
      relativePath: 'note-1/chorus.m4a',
      audioRoot: root,
    },
  })
  expect((await source().inspect()).notes).toEqual([
    `Apple Notes audio mirror at ${root}`,
    '4 audio attachment(s) found.',
  ])
})

test('a note that goes away while its audio is listed takes only its own along', async () => {
  for (const name of ['note-1/a.m4a', 'note-2/b.m4a', 'note-3/c.m4a']) put(name)
  const records = await source((path) => {
    // Runs while the first file is hashed, when the walk has already found `b.m4a`, so it is the
    // reading that fails. `force` lets the later calls pass once the folder is gone.
    rmSync(join(root, 'note-2'), { recursive: true, force: true })
    return hashFileContents(path)
  }).listRecordings()
  expect(records.map((record) => record.title)).toEqual(['a', 'c'])
})

test('no notes with audio is a normal state, a broken cache folder is not', async () => {
  expect(await source().listRecordings()).toEqual([])
  const notes = [`Apple Notes audio mirror missing: ${root}`]
  expect(await source().inspect()).toMatchObject({ ok: false, voiceMemoRecordCount: null, notes })
  // A file in the folder's place makes `readdir` fail with ENOTDIR. `entriesIn` takes just ENOENT
  // for an empty folder and passes this on.
  writeFileSync(root, 'no folder')
  await expect(source().listRecordings()).rejects.toThrow('ENOTDIR')
})
