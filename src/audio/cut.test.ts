import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { pieceTogether } from '../../test/pieceTogether.ts'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { runChild } from '../runtime/runChild.ts'
import { cutRange, partFilename, partTitle, rewrapAsM4a } from './cut.ts'
import { readMp4AudioCodec } from './mp4Codec.ts'

const folder = makeTempFolder('pellucrane-cut-')
const inFolder = (name: string) => join(folder, name)
afterAll(() => removeFolder(folder))

/** A tone that rises by 100 Hz each second tells where a cut began. */
const RISING = 'aevalsrc=0.5*sin(2*PI*(400+100*floor(t))*t):s=44100:d=8'

beforeAll(async () => {
  const sound = (...rest: string[]) =>
    runChild(ffmpegBin(), ['-loglevel', 'error', '-f', 'lavfi', '-i', RISING, ...rest])
  await Promise.all([
    sound('-c:a', 'aac', inFolder('aac.m4a')),
    sound('-c:a', 'alac', inFolder('lossless.m4a')),
    sound('-c:a', 'aac', '-f', 'mov', inFolder('memo.qta')),
    sound(inFolder('plain.wav')),
  ])
})

/** How long a file sounds, and its pitch half a second in, counted by where the wave rises through zero. */
async function hear(path: string) {
  const format = ['-ac', '1', '-ar', '44100', '-f', 's16le', '-']
  const { stdout } = await runChild(ffmpegBin(), ['-loglevel', 'error', '-i', path, ...format])
  const bytesPerSecond = 2 * 44_100
  let rises = 0
  for (let at = bytesPerSecond / 4; at < 0.75 * bytesPerSecond; at += 2) {
    if (stdout.readInt16LE(at - 2) < 0 && stdout.readInt16LE(at) >= 0) rises++
  }
  return { seconds: stdout.length / bytesPerSecond, pitch: rises * 2 }
}

test.each([
  ['aac.m4a', true],
  ['memo.qta', true],
  ['lossless.m4a', false],
  ['plain.wav', false],
])('a part of %s spans what was asked for', async (name, streamCopied) => {
  const outputPath = inFolder(`part of ${name}.m4a`)
  const cut = { audioPath: inFolder(name), outputPath }
  expect(await cutRange({ ...cut, startSeconds: 5, endSeconds: 7 })).toEqual({
    path: outputPath,
    streamCopied,
    durationSeconds: expect.closeTo(2, 1),
  })
  expect(readMp4AudioCodec(outputPath)).toBe('mp4a')
  const middle = await hear(outputPath)
  expect(middle.seconds).toBeCloseTo(2, 0)
  expect(Math.abs(middle.pitch - 900)).toBeLessThan(20)

  await cutRange({ ...cut, startSeconds: -2, endSeconds: 1 })
  expect((await hear(outputPath)).seconds).toBeCloseTo(1, 0)
})

test('a part of a recording from which something was cut out doesn’t bring it back', async () => {
  const [audioPath, outputPath] = [inFolder('pieced.m4a'), inFolder('part.m4a')]
  await pieceTogether(inFolder('aac.m4a'), audioPath)
  await cutRange({ audioPath, outputPath, startSeconds: 0.75, endSeconds: 1.75 })
  const { seconds, pitch } = await hear(outputPath)
  expect(seconds).toBeCloseTo(1, 1)
  expect(Math.abs(pitch - 600)).toBeLessThan(20)
  expect(await rewrapAsM4a({ audioPath, outputPath })).toBe(false)
})

test('a cut that gives nothing says why', async () => {
  const cut = { audioPath: inFolder('plain.wav'), outputPath: inFolder('nothing.m4a') }
  const failure = (facts: object) => cutRange({ ...cut, startSeconds: 5, endSeconds: 6, ...facts })
  await expect(failure({ audioPath: '/no/such.wav' })).rejects.toThrow('Audio not found: /no/such.wav')
  await expect(failure({ endSeconds: 5 })).rejects.toThrow('Cut range must be positive (got 5 to 5)')
  await expect(failure({ startSeconds: -3, endSeconds: -1 })).rejects.toThrow('(got 0 to -1)')
  for (const audioPath of ['plain.wav', 'aac.m4a'].map(inFolder)) {
    const afterTheEnd = failure({ audioPath, startSeconds: 9, endSeconds: 11 })
    await expect(afterTheEnd).rejects.toThrow('ffmpeg produced no audio for the cut')
  }
  await expect(failure({ audioPath: import.meta.filename })).rejects.toThrow(/^ffmpeg cut failed \(\d+\): \S/)
})

test('a recording is put into an .m4a only when it fits as it is', async () => {
  const rewrap = (name: string) =>
    rewrapAsM4a({ audioPath: inFolder(name), outputPath: inFolder(`whole ${name}.m4a`) })
  expect(await rewrap('memo.qta')).toBe(true)
  expect(await rewrap('lossless.m4a')).toBe(true)
  expect(readMp4AudioCodec(inFolder('whole lossless.m4a.m4a'))).toBe('alac')
  expect(await rewrap('plain.wav')).toBe(false)
  expect(existsSync(inFolder('whole plain.wav.m4a'))).toBe(false)
})

test('a part is named after the whole', () => {
  expect(['Harbour.v2.qta', 'Harbour', '.demo'].map(partFilename)).toEqual([
    'Harbour.v2 (part).m4a',
    'Harbour (part).m4a',
    '.demo (part).m4a',
  ])
  expect([' Harbour ', ' Harbour (part) ', ' ', null].map(partTitle)).toEqual([
    'Harbour (part)',
    'Harbour (part)',
    null,
    null,
  ])
})
