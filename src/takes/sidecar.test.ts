/*
 * Checks three things about the files in a takes folder: which names yield a source id, what is
 * left of a sidecar's fields after reading, and that ids with a path in them touch nothing
 * outside. The takes folder lies inside a temporary home, so whatever climbs out of it lands where
 * the last test can look.
 */
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { sourceIdFromNoteSidecar, sourceIdFromTakeFile, takeSidecarName } from './fileNames.ts'
import { removeTakeFile } from './folder.ts'
import { readTakeSidecar, writeTakeSidecar } from './sidecar.ts'

const recordedAt = '2026-10-22T10:00:00.000Z'
/**
 * What the reader makes of a sidecar in which only recordedAt is sound: 48,000 and 1 are its
 * fallbacks, and the rest is null.
 */
const bare = {
  parentSourceId: null,
  recordedAt,
  inputName: null,
  sampleRate: 48_000,
  channels: 1,
  durationSeconds: null,
  title: null,
  takeNumber: null,
  kind: null,
}

let home: string
let folder: string

beforeEach(() => {
  home = makeTempFolder('pellucrane-sidecars-')
  folder = join(home, 'takes')
  mkdirSync(folder)
  // Registered before the test body runs, so the home is removed even when the test fails.
  onTestFinished(() => removeFolder(home))
})

test.each([
  ['take-0a1b.m4a', 'take:0a1b', null],
  ['REC-0A1B.WAV', 'rec:0A1B', null],
  ['.rec-0a1b.part.wav', null, 'rec:0a1b'],
  ['.rec-0a1b.part.m4a', null, null],
  ['take-0a1b.meta.json', null, null],
  ['take-xyz.m4a', null, null],
  ['take-0a1b.m4a\n', null, null],
])('the file %j is the finished recording %j or the unfinished one %j', (name, finished, unfinished) =>
  expect([sourceIdFromTakeFile(name), sourceIdFromTakeFile(name, true)]).toEqual([finished, unfinished]),
)

test('a words-only track is known by its sidecar, not by one still being written', () => {
  expect(sourceIdFromNoteSidecar('note-0a1b.meta.json')).toBe('note:0a1b')
  expect(sourceIdFromNoteSidecar('note-0a1b.meta.json.123.tmp')).toBeNull()
})

// Only an unusable recordedAt costs the whole sidecar; other bad fields fall back one by one. A
// rate of 0 reads as 48,000 and a duration of 0 as null. Take numbers 1 and 2.5 both read as null,
// while 3 is kept.
test.each([
  ['no JSON', null],
  [{}, null],
  [{ recordedAt: 'yesterday' }, null],
  [
    { recordedAt, sampleRate: 0, channels: 0, durationSeconds: 0, kind: 'typed' },
    { ...bare, kind: 'typed' },
  ],
  [{ recordedAt, takeNumber: 1, title: '  ', parentSourceId: '', inputName: 7, kind: 'sung' }, bare],
  [{ recordedAt, takeNumber: 2.5, sampleRate: '96000', fromNote: 'take:0a' }, bare],
  [{ recordedAt, fromNote: 'note:../0a' }, bare],
  [
    { recordedAt, takeNumber: 3, fromNote: 'note:0a' },
    { ...bare, takeNumber: 3, fromNote: 'note:0a' },
  ],
])('of %j beside a take, what is sound counts', (stored, read) => {
  writeFileSync(
    join(folder, 'take-0b.meta.json'),
    typeof stored === 'string' ? stored : JSON.stringify(stored),
  )
  expect(readTakeSidecar(folder, 'take:0b')).toEqual(read)
})

test('an id from outside reaches no file elsewhere', () => {
  // One folder up from takes, or two up from takes/note-, ends at this file, so an id used
  // unchecked as a path would reach it.
  const elsewhere = join(home, 'x.meta.json')
  writeFileSync(elsewhere, JSON.stringify(bare))
  // So that the way through it exists.
  mkdirSync(join(folder, 'note-'))
  for (const id of ['note:/../../x', 'note:0a/../../x', '../x', 'snip:0a']) {
    // The file elsewhere holds a sound sidecar, so null means that it wasn't read, not that it was
    // rejected for its content.
    expect(readTakeSidecar(folder, id)).toBeNull()
    expect(() => writeTakeSidecar(folder, id, bare)).toThrow('No take can have the id')
    removeTakeFile(folder, takeSidecarName(id))
  }
  expect(existsSync(elsewhere)).toBe(true)
  // The refused writes left nothing behind in the folder either.
  expect(readdirSync(folder)).toEqual(['note-'])
})
