/*
 * Checks that encodeToAacM4a rejects when ffmpeg fails, when it reports success without a whole
 * file, and when it can't be started. Small shell commands take ffmpeg's place through
 * FFMPEG_PATH, which is restored when a test ends.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { makeCommand } from '../../test/standIns.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { encodeToAacM4a } from './encodeAac.ts'
import { runFfmpeg } from './runFfmpeg.ts'

test('an encode that gave no sound file fails, whatever ffmpeg says', () =>
  withTempFolder('pellucrane-aac-', async (folder) => {
    onTestFinished(() => {
      vi.unstubAllEnvs()
    })
    const input = join(folder, 'words.txt')
    writeFileSync(input, 'no sound')
    const encode = () => encodeToAacM4a(input, join(folder, 'out.m4a'))
    await expect(encode()).rejects.toThrow(/^ffmpeg AAC encode failed with code [1-9]/)
    // This command writes nothing and exits with 0, so only the look at the output file can make
    // the encode fail.
    vi.stubEnv('FFMPEG_PATH', makeCommand(folder, 'pleased', 'exit 0'))
    await expect(encode()).rejects.toThrow('ffmpeg AAC encode failed with code 0')
    vi.stubEnv('FFMPEG_PATH', join(folder, 'missing'))
    await expect(encode()).rejects.toThrow('ENOENT')
  }))

test('an encode that the end of the disk cut off fails, though ffmpeg ends well', () =>
  withTempFolder('pellucrane-aac-', async (folder) => {
    onTestFinished(() => {
      vi.unstubAllEnvs()
    })
    const input = join(folder, 'in.wav')
    const output = join(folder, 'out.m4a')
    await runFfmpeg(['-f', 'lavfi', '-i', 'sine=duration=1', input])
    await encodeToAacM4a(input, output)
    const whole = readFileSync(output)
    // An atom's four letters follow its size of 4 bytes, so this is where the moov atom begins.
    const description = whole.lastIndexOf('moov') - 4
    // Cut right before moov, the file still ends with a whole atom, and only the missing moov
    // gives it away. The other cuts end within an atom, or leave nothing.
    for (const size of [whole.length - 1, description + 100, description, description - 1, 0]) {
      writeFileSync(join(folder, 'cut'), whole.subarray(0, size))
      vi.stubEnv('FFMPEG_PATH', makeCommand(folder, 'cut-off', `cp '${join(folder, 'cut')}' '${output}'`))
      await expect(encodeToAacM4a(input, output)).rejects.toThrow('ffmpeg AAC encode failed with code 0')
    }
  }))
