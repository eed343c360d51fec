/*
 * Has ffmpeg write short WAV files into a temp folder and checks what wavToFloat32Mono makes of
 * them: the mix of channels, the fallback when no data chunk is found, and its errors.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { wavToFloat32Mono } from './pcmWav.ts'
import { runFfmpeg } from './runFfmpeg.ts'

const inTempFile = <T>(work: (path: string) => Promise<T> | T) =>
  withTempFolder('pellucrane-pcm-', (folder) => work(join(folder, 'sound.wav')))

test('ffmpeg puts something before the samples, and two channels are mixed', () =>
  inTempFile(async (path) => {
    // The mix is (0.5 - 0.25) / 2 = 0.125, and 0.01 s at 48000 Hz is 480 frames, however many
    // channels there are.
    const sound = 'aevalsrc=0.5|-0.25:s=48000:d=0.01'
    await runFfmpeg(['-f', 'lavfi', '-i', sound, '-c:a', 'pcm_s16le', path])
    const samples = wavToFloat32Mono(path)
    expect(samples).toHaveLength(480)
    expect(samples.every((sample) => Math.abs(sample - 0.125) < 0.001)).toBe(true)
  }))

test('where no samples are announced, they follow the shortest header', () =>
  inTempFile(async (path) => {
    await runFfmpeg([
      '-f',
      'lavfi',
      '-i',
      'aevalsrc=0.5:s=48000:d=0.01',
      '-bitexact',
      '-c:a',
      'pcm_s16le',
      path,
    ])
    const file = readFileSync(path)
    // The name of the data chunk is at byte 36 of a 44-byte header. Once it's overwritten,
    // wavChunk finds nothing and the samples are taken from byte 44 on.
    file.write('atad', 36, 'latin1')
    writeFileSync(path, file)
    expect(wavToFloat32Mono(path)).toHaveLength(480)
  }))

test.each([
  ['pcm_s24le', 'Unsupported WAV bit depth: 24'],
  [null, 'Invalid WAV file'],
])('a file of %s is refused', (codec, message) =>
  inTempFile(async (path) => {
    // Without a codec the file has four bytes, too few for a header, so it's refused before its
    // bit depth is read.
    if (codec) await runFfmpeg(['-f', 'lavfi', '-i', 'sine=d=0.01', '-c:a', codec, path])
    else writeFileSync(path, 'RIFF')
    expect(() => wavToFloat32Mono(path)).toThrow(message)
  }),
)
