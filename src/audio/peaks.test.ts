/*
 * Checks how sound becomes buckets of peaks and loudness, first from bare samples and then through
 * a decoder process. Most takes are made by the real ffmpeg. Where the decoder has to misbehave,
 * FFMPEG_PATH points to a small shell command, and that is undone after each test. The tests share
 * one folder and one long take in it, which an early test writes, so they depend on their order.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, expect, test, vi } from 'vitest'
import { makeCommand } from '../../test/standIns.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { runChild } from '../runtime/runChild.ts'
import { bucketSamples, computePeaks } from './peaks.ts'

const folder = makeTempFolder('pellucrane-peaks-')
const audioPath = join(folder, 'a knock.wav')
const zeros = Array<number>(512).fill(0)
/**
 * Looked up before a test changes FFMPEG_PATH, so that the shell commands below can call the real
 * one.
 */
const ffmpeg = ffmpegBin()
afterEach(() => vi.unstubAllEnvs())
afterAll(() => removeFolder(folder))

// Three samples in 4 buckets have the boundaries 0, 0, 1, 2, 3. The first two buckets both get
// sample 0, hence 100 / 300 = 0.333 twice. A resolution of 0.5 is raised to one bucket, and 5 /
// 32768 rounds to 0.
test.each([
  [[0, 16_384, -32_768, 8192], 2, [0.5, 1], [0.354, 0.729], 1],
  [[100, -200, 300], 4, [0.333, 0.333, 0.667, 1], [0.333, 0.333, 0.667, 1], 0.009],
  [[0, 0], 1, [0], [0], 0],
  [[], 2, [0, 0], [0, 0], 0],
  [[5], 0.5, [1], [1], 0],
])('%s in %s buckets', (samples, resolution, peaks, rms, maxAmplitude) => {
  const buckets = { peaks, rms, maxAmplitude, resolution: peaks.length, version: 'peaks-v1' }
  expect(bucketSamples(Int16Array.from(samples), resolution)).toEqual(buckets)
})

test('a sound is drawn where it is in a long take, and at its loudness', async () => {
  // Steady and soft for 200 s, with a second of twice that at 150 s.
  const source = 'aevalsrc=0.25*(1+between(t\\,150\\,151)):s=8000:d=200'
  // Later tests decode this file too, so it has to be written before they run.
  await runChild(ffmpeg, ['-v', 'error', '-f', 'lavfi', '-i', source, audioPath])
  const { peaks, rms, maxAmplitude } = await computePeaks(audioPath, 100)
  // Each bucket holds 2 s, so the loud second fills half of bucket 75. There the peak is 1, and
  // the mean square is that of one half at 1 and one at 0.5.
  const steady = Array<number>(100).fill(0.5)
  expect(peaks).toEqual(steady.with(75, 1))
  expect(rms).toEqual(steady.with(75, expect.closeTo(Math.sqrt((1 + 0.25) / 2), 2)))
  expect(maxAmplitude).toBe(0.5)
})

test('a whistle is drawn as tall as a hum of its loudness', async () => {
  const whistle = join(folder, 'whistle.wav')
  const source = 'aevalsrc=0.5*sin(2*PI*t*if(lt(t\\,1)\\,200\\,3000)):s=48000:d=2'
  await runChild(ffmpeg, ['-v', 'error', '-f', 'lavfi', '-i', source, whistle])
  const { peaks } = await computePeaks(whistle, 20)
  // Buckets are 0.1 s long: 5 lies in the second at 200 Hz, 15 in the one at 3000 Hz.
  expect(peaks[5]).toBeCloseTo(1, 1)
  expect(peaks[15]).toBeCloseTo(1, 1)
})

test('sound that was decoded counts, whatever ffmpeg says at the end', async () => {
  vi.stubEnv('FFMPEG_PATH', makeCommand(folder, 'complaining', `'${ffmpeg}' "$@"; exit 1`))
  expect((await computePeaks(audioPath)).maxAmplitude).toBe(0.5)
})

test('a decoder that is killed gives no waveform, which would be kept for half a take', async () => {
  // The shell kills itself after ffmpeg has finished, so the exit code is null although samples
  // came.
  vi.stubEnv('FFMPEG_PATH', makeCommand(folder, 'killed', `'${ffmpeg}' "$@"; kill -9 $$`))
  await expect(computePeaks(audioPath)).rejects.toThrow('ffmpeg peaks failed (null)')
})

test('while the samples of a take are measured, other work gets its turns', async () => {
  const pidFile = join(folder, 'pid')
  // Moving the finished file into place keeps a reader from seeing it empty. The exec afterwards
  // keeps the process id, so the noted one is ffmpeg's.
  const noted = `echo $$ > '${pidFile}.new'; mv '${pidFile}.new' '${pidFile}'`
  vi.stubEnv('FFMPEG_PATH', makeCommand(folder, 'noted', `${noted}; exec '${ffmpeg}' "$@"`))
  const isDecoded = () => {
    try {
      // Signal 0 only asks whether the process exists. The call throws once it's gone, which
      // counts as decoded, so turns are counted only while the buckets are measured.
      return existsSync(pidFile) && !process.kill(Number(readFileSync(pidFile, 'utf8')), 0)
    } catch {
      return true
    }
  }
  let isDone = false
  let turns = 0
  const takeTurn = () => {
    if (isDecoded()) turns++
    if (!isDone) setImmediate(takeTurn)
  }
  takeTurn()
  await computePeaks(audioPath)
  isDone = true
  // 512 buckets with a pause after every 8 give 64 pauses.
  expect(turns).toBeGreaterThan(30)
})

test('a sample that comes in two pieces is one, and half a sample at the end none', async () => {
  // Joined over the gap, the bytes are the samples 4097 and 8193 and one byte left over: 4097 /
  // 8193 is about 0.5, and 8193 / 32768 about 0.25.
  const pieces = String.raw`printf '\001'; sleep 0.2; printf '\020\001\040\377'`
  vi.stubEnv('FFMPEG_PATH', makeCommand(folder, 'halving', pieces))
  expect(await computePeaks(audioPath, 2)).toMatchObject({ peaks: [0.5, 1], maxAmplitude: 0.25 })
})

test('a file without a sample is silent, one without audio a failure', async () => {
  const header = await runChild(ffmpeg, ['-v', 'error', '-i', audioPath, '-t', '0', '-f', 'wav', '-'])
  const empty = join(folder, 'empty.wav')
  writeFileSync(empty, header.stdout)
  expect(await computePeaks(empty)).toMatchObject({ peaks: zeros, rms: zeros, maxAmplitude: 0 })
  // This source file is no audio: ffmpeg fails without having given a byte, so its message is
  // passed on.
  await expect(computePeaks(import.meta.filename)).rejects.toThrow(/^ffmpeg peaks failed \(\d+\): \S.*\S$/s)
})

test('a recording without end is drawn from as much as memory may hold', async () => {
  // The output repeats the same two bytes, so all samples are equal and each bucket is as loud as
  // the loudest.
  vi.stubEnv('FFMPEG_PATH', makeCommand(folder, 'endless', 'exec yes'))
  expect((await computePeaks(audioPath)).peaks).toEqual(Array<number>(512).fill(1))
})
