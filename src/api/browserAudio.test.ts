import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, utimesSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { countFfmpegs } from '../../test/countFfmpegs.ts'
import { useStandIns } from '../../test/standIns.ts'
import { readMp4AudioCodec } from '../audio/mp4Codec.ts'
import { WORKBENCH_CACHE_DIR } from '../filesystem/paths.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { pretendPlatform } from '../runtime/hostPlatform.ts'
import { ensureBrowserAudio } from './browserAudio.ts'

function useMac() {
  const folder = makeTempFolder('pellucrane-browser-audio-')
  pretendPlatform('darwin')
  onTestFinished(() => {
    pretendPlatform()
    removeFolder(folder)
    removeFolder(WORKBENCH_CACHE_DIR)
  })
  const standIns = useStandIns()
  const log = join(standIns.state, 'afconvert.log')
  return {
    ...standIns,
    folder,
    // One line of the log is one conversion; before the first there is no log file.
    conversions: () => (existsSync(log) ? readFileSync(log, 'utf8').trim().split('\n') : []),
    // ffmpeg picks the format by the extension of the name unless the further arguments choose a
    // codec. The name may contain a folder, which is made.
    record: (name: string, ...encode: string[]) => {
      const path = join(folder, name)
      mkdirSync(dirname(path), { recursive: true })
      const sound = ['-f', 'lavfi', '-i', 'sine=duration=0.2']
      execFileSync(ffmpegBin(), ['-v', 'error', ...sound, ...encode, path])
      return path
    },
  }
}

test('what the web view plays is served where it lies', async () => {
  const { record } = useMac()
  for (const [name, contentType] of [
    ['a.M4A', 'audio/mp4'],
    ['a.wav', 'audio/wav'],
    ['a.mp3', 'audio/mpeg'],
  ] as const) {
    const path = record(name)
    expect(await ensureBrowserAudio(path)).toEqual({ path, contentType })
  }
  // The folder is made only when something is converted, so its absence shows that nothing was.
  expect(existsSync(WORKBENCH_CACHE_DIR)).toBe(false)
})

test('Apple Lossless is converted once for all who ask, and again when the recording changes', async () => {
  const { record, conversions } = useMac()
  const path = record('take.m4a', '-c:a', 'alac')
  // All three ask before there is a copy, and must end up sharing one conversion.
  const asked = await Promise.all([1, 2, 3].map(() => ensureBrowserAudio(path)))
  const copy = asked[0]?.path ?? ''
  expect(basename(copy)).toMatch(/^take\.[0-9a-f]{16}\.browser\.m4a$/)
  expect(readMp4AudioCodec(copy)).toBe('mp4a')
  expect(new Set(asked.map((audio) => audio.path))).toEqual(new Set([copy]))
  // Asked after the conversion has ended, so this is answered from the copy's date and no longer
  // from the shared promise.
  await ensureBrowserAudio(path)
  expect(conversions()).toEqual([path])

  // Clocks differ, and a backup brings an older file back.
  for (const [hours, times] of [
    [1, 2],
    [-1, 3],
  ] as const) {
    // A copy is fresh only if its date equals the recording's, so an hour later and an hour
    // earlier both call for a new one. The second request in each round adds none: 2 conversions
    // after the first round, 3 after the second.
    const date = Date.now() / 1000 + 3600 * hours
    utimesSync(path, date, date)
    await ensureBrowserAudio(path)
    await ensureBrowserAudio(path)
    expect(conversions()).toHaveLength(times)
  }
  // The path alone makes the copy's name, so each new copy has replaced the one before.
  expect(readdirSync(WORKBENCH_CACHE_DIR)).toEqual([basename(copy)])
})

test('a recording that changes while it is converted gets another copy', async () => {
  const { record, conversions } = useMac()
  const path = record('take.m4a', '-c:a', 'alac')
  const asked = ensureBrowserAudio(path)
  // Once the converter has been called, the recording's date has already been read. Changing it
  // sooner could give the first copy the new date.
  await expect.poll(conversions).toHaveLength(1)
  utimesSync(path, 1, 1)
  await asked
  await ensureBrowserAudio(path)
  expect(conversions()).toHaveLength(2)
})

test('a player that goes through many recordings has four converted at a time', async () => {
  const { record, folder } = useMac()
  // FLAC goes to ffmpeg even on a Mac, which is what makes these conversions countable here.
  const paths = Array.from({ length: 9 }, (_, at) => record(`${at}.flac`))
  const most = countFfmpegs(folder)
  await Promise.all(paths.map(ensureBrowserAudio))
  expect(most()).toBeLessThanOrEqual(4)
})

test('files of one name in two folders keep their own sounds', async () => {
  const { record } = useMac()
  const [one, other] = await Promise.all(
    ['may/a.flac', 'june/a.flac'].map((name) => ensureBrowserAudio(record(name))),
  )
  expect(one?.path).not.toBe(other?.path)
  expect([one, other].map((audio) => readMp4AudioCodec(audio?.path ?? ''))).toEqual(['mp4a', 'mp4a'])
})

test('a recording with as long a name as a file can have gets its copy too', async () => {
  const { record } = useMac()
  // 83 signs of 3 bytes and '.flac' make 254 bytes, just under the usual limit of 255. With the 29
  // bytes that the copy's name adds, the uncut stem of 249 would come to 278.
  const copy = await ensureBrowserAudio(record(`${'€'.repeat(83)}.flac`))
  expect(readMp4AudioCodec(copy.path)).toBe('mp4a')
})

test('a converter that fails says so, leaves nothing behind, and is tried again', async () => {
  const { record, refuse } = useMac()
  const path = record('a.aiff')
  refuse('afconvert', "Error: ExtAudioFileOpenURL failed ('typ?')")
  await expect(ensureBrowserAudio(path)).rejects.toThrow('afconvert failed with code 1')
  // The failed conversion must not be remembered, or this would only repeat its answer; the log
  // isn't looked at here.
  await expect(ensureBrowserAudio(path)).rejects.toThrow('afconvert failed with code 1')
  expect(readdirSync(WORKBENCH_CACHE_DIR)).toEqual([])
})

test('half a copy is none, also when the converter tells of success', async () => {
  const { record, replace } = useMac()
  // The fifth argument is the recording and the sixth the unfinished copy. The script ends with
  // code 0, so only the look at the file itself can tell that it is cut short.
  replace('afconvert', 'head -c 1000 "$5" > "$6"')
  await expect(ensureBrowserAudio(record('a.m4a', '-c:a', 'alac'))).rejects.toThrow('afconvert failed')
  expect(readdirSync(WORKBENCH_CACHE_DIR)).toEqual([])
})

test('a machine that is no Mac makes the copy with ffmpeg', async () => {
  const { record, conversions } = useMac()
  const path = record('a.m4a', '-c:a', 'alac')
  // Switched only now, since useMac pretends a Mac; its cleanup takes this back too.
  pretendPlatform('linux')
  const copy = await ensureBrowserAudio(path)
  expect(readMp4AudioCodec(copy.path)).toBe('mp4a')
  expect(conversions()).toEqual([])
})
