/*
 * Runs ImportFolderSource against real files in a temporary folder, with a sound that ffmpeg makes
 * once for all tests. Each listing goes through a new source, so the next one knows only what the
 * id cache on disk holds and what looseAudio.ts remembers while the process lives. A test starts
 * with an empty folder, no cache and an empty list of hashed paths, and that list shows which
 * files were read again. Hash functions handed to the source play the part of files that are
 * locked, still changing or slow to arrive.
 */
import { execFileSync } from 'node:child_process'
import {
  appendFileSync,
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { stopClock } from '../../../test/stoppedClock.ts'
import { logger } from '../../diagnostics/logger.ts'
import { makeTempFolder, removeFolder, withTempFolder } from '../../filesystem/tempFolder.ts'
import { ffmpegBin } from '../../runtime/binaries.ts'
import { runChild } from '../../runtime/runChild.ts'
import { hashFileContents, loadIdCache } from './audioFiles.ts'
import { ImportFolderSource } from './importFolder.ts'

let sound: Buffer
beforeAll(() =>
  withTempFolder('pellucrane-test-', async (folder) => {
    const path = join(folder, 'sound.m4a')
    // The dating test expects this header date back, and a length within 0.05 of the one second
    // that the tone lasts.
    const date = 'creation_time=2019-03-04T05:06:07Z'
    await runChild(ffmpegBin(), ['-f', 'lavfi', '-i', 'sine=d=1', '-metadata', date, path])
    sound = readFileSync(path)
  }),
)

let folder: string
let idCachePath: string
let hashed: string[]

beforeEach(() => {
  const home = makeTempFolder('pellucrane-import-')
  onTestFinished(() => removeFolder(home))
  folder = join(home, 'My Ideas')
  // Beside the audio folder, in a folder of its own that doesn't exist until the first save.
  idCachePath = join(home, 'cache', 'ids.json')
  hashed = []
  mkdirSync(folder)
})

/** Players ignore what follows the last atom, so each name can have bytes of its own. */
function put(name: string, content: string | Buffer = Buffer.concat([sound, Buffer.from(name)])) {
  const path = join(folder, name)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
  return path
}

const source = (hashFile = hashFileContents) =>
  new ImportFolderSource(folder, idCachePath, (path) => {
    // Noted before the hashing starts, so that a call that fails or hangs counts too.
    hashed.push(path)
    return hashFile(path)
  })

const pathsOf = async (listed: ImportFolderSource, limit?: number) =>
  (await listed.listRecordings(limit === undefined ? {} : { limit })).map(
    (record) => record.originalRelativePath,
  )

test('lists the audio at any depth and nothing else, and hashes it once', async () => {
  put('Übung/leise Töne 2.M4A')
  put('b.m4a')
  // The text is no audio, yet it's listed: the walk goes by name and size. 1024 bytes are enough,
  // 1023 are not.
  put('Zebra.amr', 'x'.repeat(1024))
  put('short.m4a', 'x'.repeat(1023))
  for (const name of ['.hidden.m4a', '.trash/old.m4a', 'song.m4a.part', 'song.m4a.crdownload', 'words.txt']) {
    put(name)
  }
  symlinkSync(join(folder, 'b.m4a'), join(folder, 'link.m4a'))
  // Leads back to its own parent, so a walk that followed links would never end here.
  symlinkSync(folder, join(folder, 'round'))

  // Sorted by character code, not by alphabet: Z is 90, b is 98 and Ü is 220.
  const expected = ['Zebra.amr', 'b.m4a', 'Übung/leise Töne 2.M4A']
  // A limit of 0 leaves no file to read, so nothing is added and no cache gets written.
  expect(await pathsOf(source(), 0)).toEqual([])
  expect(existsSync(idCachePath)).toBe(false)
  // Hashes two files. The full listing after it hashes just the third, and the last one none,
  // which makes three in all.
  expect(await pathsOf(source(), 2)).toEqual(expected.slice(0, 2))
  expect(await pathsOf(source())).toEqual(expected)
  expect(await pathsOf(source())).toEqual(expected)
  // Several files are read at once, so any of them may come first.
  expect(hashed.toSorted()).toEqual(expected.map((name) => join(folder, name)))
  expect((await source().inspect()).notes).toEqual([`Import folder at ${folder}`, '3 audio file(s) found.'])
})

test('a recording is dated by its name, then by its own header, then by its file', async () => {
  stopClock()
  put('09.19.2022 chorus.m4a')
  put('verse.m4a')
  put('no sound.wav', 'x'.repeat(2000))
  const records = await source().listRecordings()
  // Listings are sorted by relative path: the digit comes first, then n, then v.
  const [named, noSound, own] = records
  // A name tells the day but no time, which is taken as noon UTC.
  expect(named?.recordedAt).toBe('2022-09-19T12:00:00.000Z')
  expect(Date.now() - Date.parse(noSound?.recordedAt ?? '')).toBeLessThan(60_000)
  expect(noSound?.durationSeconds).toBeNull()
  const path = join(folder, 'verse.m4a')
  expect(own).toEqual({
    sourceId: `import-${(await hashFileContents(path)).slice(0, 32)}`,
    deviceId: 'import-folder',
    title: 'verse',
    recordedAt: '2019-03-04T05:06:07.000Z',
    durationSeconds: expect.closeTo(1, 1),
    originalRelativePath: 'verse.m4a',
    resolvedBackupPath: path,
    fileSizeBytes: readFileSync(path).length,
    deleted: false,
    rawMetadata: { importFolder: folder, relativePath: 'verse.m4a' },
  })
  // The second listing is answered from the cache, which must therefore hold the header's date and
  // the length as well as the id.
  expect(await source().listRecordings()).toEqual(records)
})

test('a moved file keeps its id, a changed one is another recording', async () => {
  const path = put('a.m4a')
  const idOf = async () => (await source().listRecordings())[0]?.sourceId
  const id = await idOf()
  renameSync(path, join(folder, 'renamed.m4a'))
  expect(await idOf()).toBe(id)
  // Saving drops each entry whose path the walk no longer found, so the old name is gone.
  expect(Object.keys(loadIdCache(idCachePath))).toEqual(['renamed.m4a'])
  // Size and content stay the same, but the new time no longer matches the cache entry. The file
  // is hashed again and gets the same id.
  utimesSync(join(folder, 'renamed.m4a'), 1, 1)
  expect(await idOf()).toBe(id)
  // One hash each for the first listing, the new name and the new time.
  expect(hashed).toHaveLength(3)
  put('renamed.m4a', Buffer.concat([sound, Buffer.from('more')]))
  expect(await idOf()).not.toBe(id)
})

test('a file that nobody may read is left out until it can be read, with one warning', async () => {
  const warn = vi.spyOn(logger, 'warn').mockReturnValue()
  onTestFinished(() => warn.mockRestore())
  const locked = put('locked.m4a')
  put('open.m4a')
  const denied = async (path: string) => {
    if (path === locked) throw new Error('EPERM: operation not permitted')
    return hashFileContents(path)
  }
  expect(await pathsOf(source(denied))).toEqual(['open.m4a'])
  expect(await pathsOf(source(denied))).toEqual(['open.m4a'])
  const facts = { path: locked, message: 'EPERM: operation not permitted' }
  // Two sources failed on the file but one warning came, since the paths already warned of are
  // kept for the whole process, not by each source.
  expect(warn.mock.calls).toEqual([['library.file_skipped', facts]])
  // A failure is never cached, so the next listing that can read the file includes it.
  expect(await pathsOf(source())).toEqual(['locked.m4a', 'open.m4a'])
})

test('a file that is still being written, or gone once it was read, is listed when it is whole', async () => {
  const [growing, gone] = [put('growing.m4a'), put('gone.m4a')]
  const away = join(folder, 'away')
  const busy = async (path: string) => {
    const hash = await hashFileContents(path)
    // Both changes come after the hash, so they are caught by the second look at the file: one is
    // now four bytes longer, the other is no longer at its path.
    if (path === growing) appendFileSync(path, 'more')
    else renameSync(path, away)
    return hash
  }
  expect(await pathsOf(source(busy))).toEqual([])
  renameSync(away, gone)
  const ids = (await source().listRecordings()).map(({ sourceId }) => sourceId)
  // In the order of the listing, where gone.m4a comes before growing.m4a.
  const hashes = await Promise.all([gone, growing].map(hashFileContents))
  expect(ids).toEqual(hashes.map((hash) => `import-${hash.slice(0, 32)}`))
})

test('listings that overlap hash each file once', async () => {
  for (const name of ['a.m4a', 'b.m4a', 'c.m4a']) put(name)
  // They share a cache path and so run one after another. The first hashes all three files, and
  // the others find the ids in the cache.
  const lists = await Promise.all([pathsOf(source()), pathsOf(source(), 2), pathsOf(source())])
  expect(lists.map((paths) => paths.length)).toEqual([3, 2, 3])
  expect(hashed).toHaveLength(3)
})

test('a length that ffmpeg had no time to tell is asked for once more, one that it told or denied is not', async () => {
  stopClock()
  put('a.m4a')
  put('no sound.wav', 'x'.repeat(2000))
  const probes = join(dirname(idCachePath), 'probes')
  const ffmpeg = join(folder, 'ffmpeg')
  // Adds one empty line to the probes file for each run, then hands over to the real ffmpeg, whose
  // path is filled in before the environment is changed.
  writeFileSync(ffmpeg, `#!/bin/sh\necho >> '${probes}'\nexec '${ffmpegBin()}' "$@"\n`, { mode: 0o755 })
  onTestFinished(() => void vi.unstubAllEnvs())
  const lengths = async (listed = source()) =>
    (await listed.listRecordings()).map((record) => record.durationSeconds)

  // With no ffmpeg to start, both entries are cached as not probed.
  vi.stubEnv('FFMPEG_PATH', join(folder, 'missing'))
  expect(await lengths()).toEqual([null, null])
  vi.stubEnv('FFMPEG_PATH', ffmpeg)
  for (let listing = 0; listing < 3; listing++) {
    expect(await lengths()).toEqual([expect.closeTo(1, 1), null])
  }
  // Two runs for three listings: the first asked once about each file. The one without sound was
  // then marked as probed, so its null is final.
  expect(readFileSync(probes, 'utf8')).toBe('\n\n')
  expect(hashed).toHaveLength(2)

  // As the next start of the app does, with nothing but the cache.
  vi.resetModules()
  // A fresh module has forgotten which paths it asked about again, so only the cached answers can
  // prevent more runs.
  const { ImportFolderSource: Anew } = await import('./importFolder.ts')
  expect(await lengths(new Anew(folder, idCachePath))).toEqual([expect.closeTo(1, 1), null])
  expect(readFileSync(probes, 'utf8')).toBe('\n\n')
})

test('files that a cloud drive is slow to fetch hold up no other file of the app', async () => {
  for (const name of 'abcdef') put(`${name}.m4a`)
  // Opening a pipe waits for a writer, just as reading such a file waits for the network.
  const pipe = join(folder, 'pipe')
  execFileSync('mkfifo', [pipe])
  let isFetched = false
  const listing = pathsOf(source((path) => hashFileContents(isFetched ? path : pipe)))
  // Three files are now being hashed, each blocking one of Node's four file threads. The read
  // below needs the fourth.
  await expect.poll(() => hashed.length).toBeGreaterThan(2)
  const wasRead = await Promise.race([
    readFile(join(folder, 'a.m4a')),
    setTimeout(20_000, null, { ref: false }),
  ])
  // Must come before the pipe is released, or the remaining files would wait on it as well.
  isFetched = true
  // Opening for reading and writing doesn't block, and it counts as the writer that the waiting
  // readers need. Closing then gives them the end of the data.
  closeSync(openSync(pipe, 'r+'))
  expect(await listing).toHaveLength(6)
  expect(wasRead).not.toBeNull()
})

test('what a long first listing has worked out survives its end at any moment', async () => {
  for (const name of 'abcdefghi') put(`${name}.m4a`)
  // Only the date is faked, since the listing still needs real timers.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const savedBefore: number[] = []
  await source((path) => {
    savedBefore.push(Object.keys(loadIdCache(idCachePath)).length)
    // Ten seconds for each file is more than the five between saves, so each file that is finished
    // triggers one.
    vi.setSystemTime(Date.now() + 10_000)
    return hashFileContents(path)
  }).listRecordings()
  expect(savedBefore[0]).toBe(0)
  expect(savedBefore.at(-1)).toBeGreaterThan(0)
})

test('a damaged cache is an empty one, and one of its entries spoils no other', () => {
  mkdirSync(dirname(idCachePath))
  // Without length, date or probe mark it's still kept, with those filled in as unknown. Entries
  // that lack an id or a time are dropped.
  const entry = { size: 5, mtimeMs: 1.5, sourceId: 'import-1' }
  const good = { 'a.m4a': { ...entry, durationSeconds: null, createdAt: null, isProbed: false } }
  for (const [text, cache] of [
    ['[1, 2]', {}],
    ['7', {}],
    ['{"a.m4a": {"size":', {}],
    [JSON.stringify({ 'a.m4a': entry, 'b.m4a': null, 'c.m4a': { size: 5 } }), good],
  ] as const) {
    writeFileSync(idCachePath, text)
    expect(loadIdCache(idCachePath)).toEqual(cache)
  }
})

test('the library is listed also when its cache can’t be written', async () => {
  const warn = vi.spyOn(logger, 'warn').mockReturnValue()
  onTestFinished(() => warn.mockRestore())
  put('a.m4a')
  // With a file in the folder's place, saving must fail, while the listing goes on from memory.
  writeFileSync(dirname(idCachePath), 'a file where the folder should be')
  expect(await pathsOf(source())).toEqual(['a.m4a'])
  expect(warn).toHaveBeenCalledOnce()
})

test('audio is found where it lies now, and never outside the folder', async () => {
  const path = put('deep/a.m4a')
  writeFileSync(join(folder, '..', 'private.m4a'), sound)
  const [record] = await source().listRecordings()
  if (!record) throw new Error('nothing listed')
  // Without a stored path, only the relative one can lead to the file.
  const resolveAt = (originalRelativePath: string | null) =>
    source().resolveAudio({ ...record, resolvedBackupPath: null, originalRelativePath })
  expect(await source().resolveAudio(record)).toBe(path)
  expect(await resolveAt('deep/a.m4a')).toBe(path)
  // The private file does exist, so it's the check for lying inside the folder that turns it away.
  for (const other of ['../private.m4a', 'gone.m4a', '', null]) expect(await resolveAt(other)).toBeNull()
})

test('a folder that is missing or can’t be read lists nothing and says so', async () => {
  rmSync(folder, { recursive: true })
  expect(await pathsOf(source())).toEqual([])
  const missing = { ok: false, voiceMemoRecordCount: null, notes: [`Import folder missing: ${folder}`] }
  expect(await source().inspect()).toMatchObject(missing)
  // The path exists now, so the check for a missing folder passes and reading it fails. The walk
  // passes over that error, which is why inspect reads the folder itself first.
  writeFileSync(folder, 'no folder')
  expect(await pathsOf(source())).toEqual([])
  const { notes, voiceMemoRecordCount } = await source().inspect()
  expect(voiceMemoRecordCount).toBe(0)
  expect(notes[1]).toMatch(/^Failed to scan import folder: ENOTDIR/)
})
