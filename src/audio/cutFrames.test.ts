import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { runChild } from '../runtime/runChild.ts'
import { cutFrames } from './cutFrames.ts'

const RATE = 48_000

async function samplesOf(path: string) {
  const format = ['-ar', String(RATE), '-f', 'f32le', '-']
  return (await runChild(ffmpegBin(), ['-v', 'error', '-i', path, ...format])).stdout
}

/** The frames that Apple's encoder puts before the sound, and that the file says to leave out. */
const APPLE_PRIMING = 2112

function primeAsApple(path: string) {
  const file = readFileSync(path)
  file.writeInt32BE(APPLE_PRIMING, file.indexOf('elst') + 16)
  writeFileSync(path, file)
}

// Without noise that the AAC decoder would make up, another one each time.
const AAC = ['-aac_pns', '0']

test.each([
  ['a voice memo', 'memo.m4a', 48_000, AAC, primeAsApple],
  ['an .m4a of another rate', 'song.m4a', 44_100, AAC],
  ['an .mp3', 'song.mp3', 44_100],
  ['a .wav', 'song.wav', 44_100],
  ['a .flac', 'song.flac', 44_100],
] as const)('parts of %s fit together to the sample', (_, name, rate, encoding = [], prime = undefined) =>
  withTempFolder('pellucrane-frames-', async (folder) => {
    const audioPath = join(folder, name)
    const siren = ['-f', 'lavfi', '-i', `aevalsrc=0.8*sin(3000*t+900*sin(3*t)):s=${rate}:d=18`]
    await runChild(ffmpegBin(), ['-v', 'error', ...siren, ...encoding, audioPath])
    prime?.(audioPath)
    const whole = await samplesOf(audioPath)
    // 15 s after the beginning a packet of the second file ends four samples later.
    const edges = [0, 30_000, 96_010, 217_654, 16 * RATE + 7, whole.length / 4 - 50, 20 * RATE]
    const parts = edges.slice(1).map(async (end, at) => {
      const outputPath = join(folder, `${at}.wav`)
      await cutFrames({ audioPath, outputPath, sampleRate: RATE, first: edges[at] ?? 0, end })
      return samplesOf(outputPath)
    })
    expect(Buffer.concat(await Promise.all(parts)).equals(whole)).toBe(true)
  }),
)
