/*
 * Measures a generated recording with the real ffmpeg, and checks the parsing, the loudest second
 * and the trim bounds on values written by hand. The recording is made once before the tests, and
 * its folder removed after them. In the arrays each number is the level of one second, so an index
 * is also the time at which that second begins.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { runChild } from '../runtime/runChild.ts'
import {
  findTrimBounds,
  measureOverallLevels,
  measureSpeechBandLevels,
  parseLevelProfile,
  peakDbfs,
  windowPeakDbfs,
} from './levels.ts'

const folder = makeTempFolder('pellucrane-levels-')
const audioPath = join(folder, "low, then a voice's pitch.wav")
afterAll(() => removeFolder(folder))

beforeAll(async () => {
  // Two seconds of a deep hum, two of a tone within the speech band, one and a half of digital silence.
  const source = '0.5*sin(2*PI*60*t)*lt(t,2)+0.5*sin(2*PI*1000*t)*between(t,2,4)'.replaceAll(',', '\\,')
  // The commas in the expression are escaped, since a bare one would end the filter there.
  await runChild(ffmpegBin(), [
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    `aevalsrc=${source}:s=44100:d=5.5`,
    audioPath,
  ])
})

test('each second has its level, in the speech band only what a voice could be', async () => {
  const overall = await measureOverallLevels(audioPath)
  const speech = await measureSpeechBandLevels(audioPath)
  // A sine with an amplitude of 0.5 has an RMS of 0.5 / √2, about 0.354, and 20 · log10(0.354) is
  // about -9.03.
  const sine = -9.03
  const near = (level: number) => expect.closeTo(level, 0)
  // 5.5 s make six windows, the last only half full. The fifth may still hold a trace of the tone
  // that has just ended, so its level is left open.
  expect(overall).toEqual([near(sine), near(sine), near(sine), near(sine), expect.any(Number), -120])
  expect(speech).toHaveLength(6)
  // The hum of 60 Hz lies far under the band's 300 Hz and is weakened, while the tone of 1000 Hz
  // passes as it is.
  expect(speech[1]).toBeLessThan(sine - 20)
  expect(speech[3]).toBeCloseTo(sine, 0)
})

test('what cannot be measured has no levels', async () => {
  const noAudio = join(folder, 'text.wav')
  writeFileSync(noAudio, 'no sound')
  expect(await measureOverallLevels(noAudio)).toEqual([])
  expect(await measureSpeechBandLevels(join(folder, 'missing.wav'))).toEqual([])
  expect(await measureOverallLevels(audioPath, AbortSignal.abort())).toEqual([])
})

test('levels are read from among the other lines, and silence has one too', () => {
  const key = 'lavfi.astats.Overall.RMS_level'
  const printed = `frame:0 pts:0\r\n${key}=-20.25\r\nframe:1\n${key}=-inf\n${key}\n${key}=\nother ${key}=-3\n${key}= -7\n`
  // A line without "=" and one that doesn't begin with the key are dropped. "-inf" and an empty
  // value give no finite number and become -120, so that their seconds keep their places.
  expect(parseLevelProfile(printed)).toEqual([-20.25, -120, -120, -7])
})

// From 2.4 to 2.9 only second 2 is touched, but an end of 3 takes in second 3 too. An end before
// the start counts as the start's own second, and a start after the last level finds silence.
test.each([
  [2.4, 3, -10],
  [2.4, 2.9, -30],
  [3.5, 99, -10],
  [1, 0, -20],
  [-5, 0.5, -40],
  [4, 9, -120],
])('the loudest second between %s and %s s has %s dBFS', (start, end, level) => {
  expect(windowPeakDbfs([-40, -20, -30, -10], start, end)).toBe(level)
})

test('a failed measurement has no loud second', () => {
  expect([peakDbfs([]), windowPeakDbfs([], 0, 5)]).toEqual([-120, -120])
})

const quiet = (seconds: number) => Array<number>(seconds).fill(-60)

// In the first case the loudest second has -20, so whatever is over -45 counts as sound: seconds 3
// and 5. The quiet second between them stays, and 0.15 s around 3 to 6 gives 2.85 to 6.15. With a
// length of 2.4 s the sound ends at 2.15, and the 0.25 s left are under the 0.5 that are worth a
// cut.
test.each<[string, number[], number | undefined, [number, number] | null]>([
  ['quiet at both ends', [...quiet(3), -20, -60, -25, ...quiet(2)], 7.6, [2.85, 6.15]],
  ['a quiet beginning', [...quiet(3), -20, -20], 4.7, [2.85, 4.7]],
  ['a quiet end of unknown length', [-20, ...quiet(2)], undefined, [0, 1.15]],
  ['a last second that hardly began', [-20, -20, -60], 2.4, null],
  ['sound from end to end', [-20, -60, -60, -20], 4, null],
  // Each under the threshold, but not far enough under the loudest.
  ['a voice far away', [-60, -60, -45, -44, -60], 5, null],
  ['room tone far under a loud voice, but over the threshold', [-38, -38, -5, -38], 4, null],
  ['silence', [-120, -120, -120], 3, null],
  ['a length that ends before the sound begins', [...quiet(5), -20], 3, null],
  ['nothing measured', [], 30, null],
])('%s', (_, levels, durationSeconds, bounds) => {
  // Without a length the number of levels stands for it: three make 3 s, of which 1.15 are kept.
  const found = findTrimBounds(levels, -40, durationSeconds === undefined ? {} : { durationSeconds })
  expect(found && [found.startSeconds, found.endSeconds]).toEqual(bounds)
})
