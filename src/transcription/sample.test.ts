/*
 * Runs the sound extractors with the real ffmpeg and checks where each cut lies, how long it is
 * and what stays on disk. The main recording is a ramp whose level tells the second, so a cut can
 * be located from its samples alone. TMPDIR points to a folder that must be empty again after
 * cleanup, failure or cancelling. To make single ffmpeg calls fail or hang, a test points
 * FFMPEG_PATH to a script, and the variable is unset after each test.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { makeCommand } from '../../test/standIns.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { runChild } from '../runtime/runChild.ts'
import {
  cleanupSampleBundle,
  extractFullAudioForTranscription,
  extractMiddleWindowWav,
  extractSampleBundle,
  SAMPLE_STRATEGIES,
  sampleStartSeconds,
} from './sample.ts'

const folder = makeTempFolder('pellucrane-sample-')
const rising = join(folder, 'rising.wav')
const quietEnds = join(folder, 'quiet ends.wav')
// What the code leaves behind is seen here. The quote must not end ffmpeg's list of files.
const temp = join(folder, "the user's temp")

const TAKE_SECONDS = 400

async function makeAudio(path: string, sound: string, seconds: number) {
  // A bare comma would end the filter in ffmpeg's graph syntax, so those within the expression are
  // escaped.
  const source = `aevalsrc=${sound.replaceAll(',', '\\,')}:s=8000:d=${seconds}`
  await runChild(ffmpegBin(), ['-v', 'error', '-f', 'lavfi', '-i', source, path])
}

beforeAll(async () => {
  mkdirSync(temp)
  vi.stubEnv('TMPDIR', temp)
  // A steady rise, so that each sample tells its place in the take.
  await makeAudio(rising, `t/${TAKE_SECONDS}`, TAKE_SECONDS)
  await makeAudio(quietEnds, '0.3*sin(2000*t)*between(t,3,36)', 40)
})
afterEach(() => vi.stubEnv('FFMPEG_PATH', undefined))
afterAll(() => {
  vi.unstubAllEnvs()
  removeFolder(folder)
})

/** The seconds of the take that a cut of `rising` begins and ends at, and its length. */
function heardIn(path: string, sampleRate = 16_000) {
  const wav = readFileSync(path)
  // The samples begin after the four letters of 'data' and the four bytes of its size.
  const sound = wav.subarray(wav.indexOf('data') + 8)
  // Away from the very edges, where the resampler rings.
  const at = (index: number) => (sound.readInt16LE(index) / 32_768) * TAKE_SECONDS
  return [at(200), at(sound.length - 200), sound.length / 2 / sampleRate]
}

const strategyOf = (id: string) => {
  const strategy = SAMPLE_STRATEGIES.find((one) => one.id === id)
  if (!strategy) throw new Error(`no strategy ${id}`)
  return strategy
}

/**
 * Found before a test sets FFMPEG_PATH, as the script would otherwise call itself without end.
 */
const realFfmpeg = ffmpegBin()

/** The real ffmpeg, but for the calls with a certain argument. */
function useFfmpegThat(script: string, argument: string) {
  const path = makeCommand(
    folder,
    'ffmpeg',
    `case "$*" in *${argument}*) ${script};; esac; exec '${realFfmpeg}' "$@"`,
  )
  vi.stubEnv('FFMPEG_PATH', path)
}

// In these rows the start lies 15% in, 45 s of 300, unless the window wouldn't fit: 50 s leaves
// only 5 s before one of 45 s. The row just past 300 s starts at 120 s.
test.each([
  [100, 45, 15],
  [50, 45, 5],
  [20, 60, 0],
  [300, 45, 45],
  [301, 45, 120],
])('of %s s a window of %s s begins at %s s', (duration, window, start) => {
  expect(sampleStartSeconds(duration, window)).toBe(start)
})

// At 52 s the windows start at 15% (7.8 s), at half (26 s) and at the last place where 20 s fit
// (32 s). The last two overlap, yet the total is still 60 s. At 49 s only the first is left.
test.each([
  ['contiguous_45', null, [[0, 30]]],
  ['multi_3x20', 49, [[7.35, 20]]],
  [
    'multi_3x20',
    52,
    [
      [7.8, 20],
      [26, 20],
      [32, 20],
    ],
  ],
  [
    'multi_3x15',
    400,
    [
      [120, 15],
      [200, 15],
      [340, 15],
    ],
  ],
])('%s of a take of %s s', async (id, duration, windows) => {
  const bundle = await extractSampleBundle(rising, duration, strategyOf(id))
  expect(bundle.samples.map(({ startSeconds, durationSeconds }) => [startSeconds, durationSeconds])).toEqual(
    windows.map((window) => window.map((seconds) => expect.closeTo(seconds, 6))),
  )
  const [first = [], last = first] = [windows[0], windows.at(-1)]
  const total = windows.reduce((sum, [, seconds = 0]) => sum + seconds, 0)
  expect(bundle.totalSampleSeconds).toBeCloseTo(total, 6)
  const [begins, ends, length] = heardIn(bundle.combinedPath)
  expect(begins).toBeCloseTo(first[0] ?? 0, 0)
  expect(ends).toBeCloseTo((last[0] ?? 0) + (last[1] ?? 0), 0)
  expect(length).toBeCloseTo(total, 3)
  expect(readdirSync(temp)).toHaveLength(1)
  cleanupSampleBundle(bundle)
  expect(readdirSync(temp)).toEqual([])
})

test.each([
  ['known', 40],
  ['unknown', null],
])('a whole take of %s length is heard without its quiet ends', async (_, duration) => {
  const bundle = await extractFullAudioForTranscription(quietEnds, duration)
  // The tone lasts from 3 to 36 s and 0.15 s is kept on each side, so the cut runs from 2.85 to
  // 36.15 s.
  const seconds = expect.closeTo(33.3, 6)
  expect(bundle).toMatchObject({
    samples: [{ path: bundle.combinedPath, startSeconds: 2.85, durationSeconds: seconds }],
    strategy: { id: 'contiguous_45', label: 'Full take (trimmed)', windowSeconds: seconds },
    totalSampleSeconds: seconds,
    takeSeconds: 40,
  })
  cleanupSampleBundle(bundle)
})

test('a take of unknown length whose levels cannot be measured is heard for 30 s', async () => {
  // Only the call that measures levels fails; the cut itself still works. With neither length nor
  // levels, 30 s of the 400 are taken.
  useFfmpegThat('exit 1', 'astats')
  const bundle = await extractFullAudioForTranscription(rising, undefined)
  expect(bundle).toMatchObject({ takeSeconds: 30, strategy: { label: 'Full take' } })
  expect(heardIn(bundle.combinedPath)[2]).toBe(30)
  cleanupSampleBundle(bundle)
})

test('the middle of a take is cut at the wanted rate', async () => {
  const cut = { audioPath: rising, windowSeconds: 30, sampleRate: 48_000 }
  const middle = await extractMiddleWindowWav({ ...cut, durationSeconds: 400 })
  // (400 - 30) / 2 = 185. The take of 12 s below is shorter than the window and is used whole.
  expect(middle).toMatchObject({ startSeconds: 185, durationSeconds: 30 })
  const [begins, ends, length] = heardIn(middle.wavPath, 48_000)
  expect([begins, ends, length]).toEqual([expect.closeTo(185, 0), expect.closeTo(215, 0), 30])
  middle.cleanup()
  // Called twice on purpose: the second time must do no harm.
  middle.cleanup()

  const short = await extractMiddleWindowWav({ ...cut, durationSeconds: 12 })
  expect(short).toMatchObject({ startSeconds: 0, durationSeconds: 12 })
  short.cleanup()
  expect(readdirSync(temp)).toEqual([])
})

const windows = (signal?: AbortSignal) => extractSampleBundle(rising, 400, strategyOf('multi_3x15'), signal)
const wholeTake = (signal?: AbortSignal) => extractFullAudioForTranscription(rising, 400, signal)

test.each([
  ['the second window', 'w1.wav', windows],
  ['the joined file', 'combined.wav', windows],
  ['the level profile', 'astats', wholeTake],
  ['the whole take', 'full.wav', wholeTake],
])('cancelled while %s is made, the child is killed and nothing stays', async (_, argument, extract) => {
  const pidFile = join(folder, `${argument}.pid`)
  // With exec, sleep takes over the shell's process, so the number in the file is that of the
  // child to be killed.
  useFfmpegThat(`echo $$ > '${pidFile}'; exec sleep 600`, argument)
  const control = new AbortController()
  const running = extract(control.signal)
  // The line break comes last, so the number is complete before the test cancels.
  await expect.poll(() => existsSync(pidFile) && readFileSync(pidFile, 'utf8').endsWith('\n')).toBe(true)
  control.abort(new Error('the user cancelled'))
  await expect(running).rejects.toThrow('the user cancelled')
  // Signal 0 only asks whether the process exists; ESRCH says that it doesn't.
  expect(() => process.kill(Number(readFileSync(pidFile, 'utf8')), 0)).toThrow('ESRCH')
  expect(readdirSync(temp)).toEqual([])
})

test.each([
  ['w1.wav', windows],
  ['combined.wav', windows],
  ['full.wav', wholeTake],
])('a failure at %s is told and leaves nothing', async (argument, extract) => {
  // The spaces around the message are there to be trimmed, which the anchored pattern checks.
  useFfmpegThat('echo " disk full " >&2; exit 3', argument)
  await expect(extract()).rejects.toThrow(/^ffmpeg failed \(3\): disk full$/)
  expect(readdirSync(temp)).toEqual([])
})

test('audio that is gone is named', async () => {
  const audioPath = join(folder, 'gone.m4a')
  const middle = { audioPath, durationSeconds: 9, windowSeconds: 5, sampleRate: 48_000 }
  for (const extract of [
    extractSampleBundle(audioPath, 9, strategyOf('contiguous_15')),
    extractFullAudioForTranscription(audioPath, 9),
    extractMiddleWindowWav(middle),
  ]) {
    await expect(extract).rejects.toThrow(`Audio not found: ${audioPath}`)
  }
})
