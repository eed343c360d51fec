import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { makeCommand } from '../../test/standIns.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { encodeToAacM4a } from './encodeAac.ts'

test('an encode that gave no sound file fails, whatever ffmpeg says', () =>
  withTempFolder('pellucrane-aac-', async (folder) => {
    onTestFinished(() => {
      vi.unstubAllEnvs()
    })
    const input = join(folder, 'words.txt')
    writeFileSync(input, 'no sound')
    const encode = () => encodeToAacM4a(input, join(folder, 'out.m4a'))
    await expect(encode()).rejects.toThrow(/^ffmpeg AAC encode failed with code [1-9]/)
    vi.stubEnv('FFMPEG_PATH', makeCommand(folder, 'pleased', 'exit 0'))
    await expect(encode()).rejects.toThrow('ffmpeg AAC encode failed with code 0')
    vi.stubEnv('FFMPEG_PATH', join(folder, 'missing'))
    await expect(encode()).rejects.toThrow('ENOENT')
  }))
