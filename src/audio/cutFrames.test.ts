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

test.each([
  // Otherwise its decoder makes up some noise, another one each time.
  ['m4a', '-aac_pns', '0'],
  ['mp3'],
  ['flac'],
])('parts of an .%s fit together to the sample', (extension, ...encoding) =>
  withTempFolder('pellucrane-frames-', async (folder) => {
    const audioPath = join(folder, `siren.${extension}`)
    const siren = ['-f', 'lavfi', '-i', 'aevalsrc=0.8*sin(3000*t+900*sin(3*t)):s=44100:d=8']
    await runChild(ffmpegBin(), ['-v', 'error', ...siren, ...encoding, audioPath])
    const whole = await samplesOf(audioPath)
    const edges = [0, 96_010, 217_654, 10 * RATE]
    const parts = edges.slice(1).map(async (end, at) => {
      const outputPath = join(folder, `${at}.wav`)
      await cutFrames({ audioPath, outputPath, sampleRate: RATE, first: edges[at] ?? 0, end })
      return samplesOf(outputPath)
    })
    expect(Buffer.concat(await Promise.all(parts)).equals(whole)).toBe(true)
  }),
)
