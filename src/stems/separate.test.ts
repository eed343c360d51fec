/*
 * Runs `separateStems` with ffmpeg's own sounds and a scripted separator in place of the real one.
 * The two recordings are made once and shared, while `TMPDIR` leads each test to a folder that
 * must be empty again at its end. That one folder shows whether a finished, failed or stopped
 * separation has left something behind, so a test that succeeds has to clean up before the next
 * one looks.
 */
import { mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { useSeparator } from '../../test/separator.ts'
import { useStandIns } from '../../test/standIns.ts'
import { stopClock } from '../../test/stoppedClock.ts'
import { cutWav } from '../audio/cutWav.ts'
import { probeFileFacts } from '../audio/fileFacts.ts'
import { wavToFloat32Mono } from '../audio/pcmWav.ts'
import { runFfmpeg } from '../audio/runFfmpeg.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import {
  cleanupStems,
  type SeparationProgress,
  SeparatorUnavailableError,
  separateStems,
} from './separate.ts'

const folder = makeTempFolder('pellucrane-stems-')
const sweep = join(folder, 'sweep.m4a')
const short = join(folder, 'short.wav')
// What a separation leaves behind is seen here. The quote must not end ffmpeg's list of files.
const temp = join(folder, "the user's temp")

const RATE = 44_100

beforeAll(async () => {
  mkdirSync(temp)
  // Rises from 100 to 4,000 Hz, so no part of it sounds like another.
  const sound = "aevalsrc='0.5*sin(2*PI*(100*t+30*t*t))':s=48000:d=65"
  // At 48,000 samples a second the sweep doesn't have the separator's rate, so cutting it has to
  // resample, too. Its pitch at t seconds is 100 + 60t Hz.
  await runFfmpeg(['-f', 'lavfi', '-i', sound, '-c:a', 'aac', '-b:a', '128k', sweep])
  await runFfmpeg(['-f', 'lavfi', '-i', 'sine=d=5', short])
})
beforeEach(() => vi.stubEnv('TMPDIR', temp))
afterEach(() => vi.unstubAllEnvs())
afterAll(() => removeFolder(folder))

test('the vocals of a long window are joined without a click or a gap', async () => {
  useSeparator()
  const progress: SeparationProgress[] = []
  const separation = await separateStems(sweep, {
    // Half-way between two samples, of which the first is taken.
    startSeconds: 1.005,
    durationSeconds: 60.5,
    onProgress: (step) => progress.push(step),
  })
  expect(progress).toEqual([0, 1, 2].map((chunkIndex) => ({ chunkIndex, chunkCount: 3 })))
  const { dir, vocalsPath } = separation
  expect([...separation.stems]).toEqual([['vocals', vocalsPath]])
  expect(readdirSync(dir, { recursive: true })).toEqual(['out', join('out', 'target_3_vocals.wav')])

  const whole = join(folder, 'whole.wav')
  const format = { sampleRate: RATE, channels: 2 }
  // The same window, cut in one go, is what the joined chunks are held against. 1.005 is stored as
  // slightly less than it says, so 1.005 × 44,100 comes out just under 44,320.5 and is rounded
  // down to sample 44,320.
  await cutWav({ audioPath: sweep, outputPath: whole, startSeconds: 44_320 / RATE, seconds: 60.5, ...format })
  const [heard, joined] = [wavToFloat32Mono(whole), wavToFloat32Mono(vocalsPath ?? '')]
  expect(joined.length).toBe(heard.length)
  // Only the window's own ends are faded.
  const faded = 0.31 * RATE
  // Skips 13,671 samples at either end. A sample missing from `heard` counts as 1, which is too
  // far from a sweep of half that height to pass unseen.
  const largestStep = joined
    .slice(faded, -faded)
    .reduce((largest, sample, at) => Math.max(largest, Math.abs(sample - (heard[faded + at] ?? 1))), 0)
  // A chunk that is off by one sample can't pass: even at 160 Hz, near the window's start, the
  // sweep moves by up to 0.5 × 2π × 160 / 44,100 ≈ 0.011 from one sample to the next.
  expect(largestStep).toBeLessThan(0.0001)
  cleanupStems(separation)
  expect(readdirSync(temp)).toEqual([])
})

test.each([
  ['a short window', sweep, { startSeconds: 10, durationSeconds: 20 }, 20],
  ['a window longer than the recording', short, { durationSeconds: 45 }, 5],
  ['all the rest of a recording', sweep, { startSeconds: 20, threads: 5 }, 45],
])('%s is separated at once, into all that the separator tells apart', async (_, path, window, seconds) => {
  stopClock()
  // `ps` tells memory in kibibytes, hence the 1024 below. As each look gets the same answer, peak
  // and mean don't depend on how many looks there were.
  useStandIns().answer('ps', ' 204800  98.5\n')
  // Fails when its fourth argument is above 2. The row that asks for 5 threads gets through
  // because a window of one chunk is given 2 at most.
  useSeparator('[ "$4" -le 2 ] || exit 1')
  const separation = await separateStems(path, window)
  expect(separation).toMatchObject({
    durationSeconds: expect.closeTo(seconds, 1),
    model: 'htdemucs-4s',
    peakRssBytes: 204_800 * 1024,
    meanCpuPercent: 98.5,
  })
  expect([...separation.stems.keys()]).toEqual(['drums', 'bass', 'other', 'vocals'])
  for (const stem of separation.stems.values()) {
    expect((await probeFileFacts(stem)).durationSeconds).toBeCloseTo(seconds, 1)
  }
  cleanupStems(separation)
})

// The first script writes 599 zeros and a 7, of which the message keeps the last 500 characters:
// 499 zeros and the 7. The last row needs 45 seconds to get a second chunk, the one whose folder
// is `c1`.
test.each([
  ['ends badly', 20, `printf '%0600d' 7 >&2; exit 3`, /^demucs failed \(3\): 0{499}7$/],
  ['writes nothing', 20, 'exit 0', /^demucs produced no stems in .*out$/],
  ['loses a voice', 45, 'case "$2" in *c1/*) exit 0;; esac', /^demucs produced no vocal stem for chunk 1$/],
])('a separator that %s leaves nothing behind', async (_, durationSeconds, script, message) => {
  useSeparator(script)
  await expect(separateStems(sweep, { durationSeconds })).rejects.toThrow(message)
  expect(readdirSync(temp)).toEqual([])
})

test('a separation can be stopped at any time', async () => {
  // With `exec` the sleep takes the shell's place, so stopping the process stops the sleep itself
  // and no child lives on.
  useSeparator('case "$2" in *c1/*) exec sleep 60;; esac')
  const control = new AbortController()
  const onProgress = ({ chunkIndex }: SeparationProgress) => {
    // Progress is told before a chunk is cut. The half second lets work on chunk 1 begin, so that
    // the abort meets a running step.
    if (chunkIndex === 1) setTimeout(() => control.abort(), 500)
  }
  const { signal } = control
  await expect(separateStems(sweep, { durationSeconds: 60, signal, onProgress })).rejects.toThrow(/aborted/)
  expect(readdirSync(temp)).toEqual([])
})

test('what is missing for a separation is told in its order', async () => {
  await expect(separateStems(join(folder, 'gone.m4a'))).rejects.toThrow(/^Audio not found: .*gone\.m4a$/)
  vi.stubEnv('DEMUCS_BIN', join(folder, 'demucs'))
  const failure = separateStems(short)
  await expect(failure).rejects.toThrow(SeparatorUnavailableError)
  await expect(failure).rejects.toThrow(/^Separator binary not found at .*demucs$/)
  // Any file that exists passes for the binary here, which lets the check go on to the model.
  vi.stubEnv('DEMUCS_BIN', short)
  await expect(separateStems(short)).rejects.toThrow(/^Separation model is not downloaded yet\./)
})
