/*
 * Pins down how a phone's file name, stated size and credential become an object key, and when an
 * account is full. The functions are called directly, without server or store; time and id are
 * passed in where the exact key matters.
 */
import { expect, test } from 'vitest'
import {
  accountPrefix,
  buildObjectKey,
  hasRoomFor,
  objectKeyBelongsToAccount,
  sanitizeFileName,
  validateUploadSize,
} from './phoneUploads.ts'

// The stem is cut to 80 characters before its dots are tidied: 79 x and `..y` are cut to 79 x and
// one dot, which then goes as well. A stem of nothing but dots ends up empty and becomes
// `recording`.
test.each([
  ['C:\\Users\\me\\Take 1.m4a', 'Take 1', '.m4a'],
  ['../../x.wav', 'x', '.wav'],
  ['Song.M4A', 'Song', '.m4a'],
  ['folder/Song.m4a//', 'Song', '.m4a'],
  ['Sång #1!.mp3', 'S_ng _1_', '.mp3'],
  ['###.wav', '_', '.wav'],
  ['..m4a', 'recording', '.m4a'],
  ['....m4a', 'recording', '.m4a'],
  ['Wait....m4a', 'Wait', '.m4a'],
  ['Song..m4a', 'Song', '.m4a'],
  ['a...b.c.m4a', 'a.b.c', '.m4a'],
  [`${'x'.repeat(79)}..y.m4a`, 'x'.repeat(79), '.m4a'],
  [`${'x'.repeat(100)}.m4a`, 'x'.repeat(80), '.m4a'],
])('the phone’s %s is kept as %s%s, and its key belongs to the account', (fileName, base, ext) => {
  expect(sanitizeFileName(fileName)).toEqual({ ok: true, base, ext })
  const now = new Date('2026-10-19T08:05:09.123Z')
  // Of the id, the first 12 hex digits without hyphens are kept; colons and the dot of the time
  // become hyphens.
  const key = buildObjectKey('secret', fileName, now, '3f2a9c0d-41e7-4000-8000-000000000000')
  const objectKey = `${accountPrefix('secret')}2026-10-19T08-05-09-123Z-3f2a9c0d41e7-${base}${ext}`
  expect(key).toEqual({ ok: true, objectKey })
  expect(objectKeyBelongsToAccount(objectKey, 'secret')).toBe(true)
})

const unsupported = (ext: string) =>
  `Unsupported audio extension "${ext}". Allowed: .m4a, .mp4, .aac, .mp3, .wav, .amr, .ogg, .opus, .flac`

// A dot in first place starts no extension, so `.m4a` is refused with an empty one. Slashes alone
// leave no name at all.
test.each([
  ['', 'fileName is required'],
  ['//\\', 'fileName is required'],
  ['.m4a', unsupported('')],
  ['song', unsupported('')],
  ['notes.TXT', unsupported('.txt')],
])('a file named %j is refused', (fileName, error) => {
  expect(buildObjectKey('secret', fileName)).toEqual({ ok: false, error })
})

// No size is null, which differs from 0. The limit itself, 500 × 2^20 = 524,288,000, still passes.
// `{ toString: 1 }` would make `Number` throw, so objects are refused before they are converted.
test.each([
  [undefined, null],
  [null, null],
  ['', null],
  [0, 0],
  ['1024', 1024],
  [10.7, 10],
  [524_288_000, 524_288_000],
  [524_288_001, 'File too large (max 524288000 bytes)'],
  [-1, 'sizeBytes must be a non-negative number'],
  ['many', 'sizeBytes must be a non-negative number'],
  [{ toString: 1 }, 'sizeBytes must be a non-negative number'],
])('a size of %j is read as %j', (sizeBytes, read) => {
  const expected = typeof read === 'string' ? { ok: false, error: read } : { ok: true, size: read }
  expect(validateUploadSize(sizeBytes)).toEqual(expected)
})

test('an account holds 1,000 files, each counted once', () => {
  const files = (count: number) =>
    Array.from({ length: count }, (_, at) => ({ objectKey: `${at}`, sizeBytes: 1 }))
  // Both lists name their files from 0 up, so the ten expected ones are among the thousand waiting
  // and the total stays 1,000.
  expect(hasRoomFor(files(1000), files(10))).toBe(true)
  expect(hasRoomFor(files(10), files(1001))).toBe(false)
})

test('nothing but what lies under the account’s own prefix is its own', () => {
  const own = accountPrefix('secret')
  // The bare prefix names no file, and `..` is refused even under the right prefix.
  const foreign = [own, `${accountPrefix('other')}x`, `${own}../x`, `/${own}x`, '', null, ['x']]
  expect(foreign.filter((key) => objectKeyBelongsToAccount(key, 'secret'))).toEqual([])
})
