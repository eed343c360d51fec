import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { makeCommand } from '../../test/standIns.ts'
import { stopClock } from '../../test/stoppedClock.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import type { BackfillTake } from './backfillTake.ts'
import { gatherCapture } from './gatherCapture.ts'

test('what the app recorded is always described, of a large library only so much in one pass', () =>
  withTempFolder('pellucrane-capture-', async (folder) => {
    stopClock()
    const calls = join(folder, 'calls')
    const banner = '  Stream #0:0: Audio: flac, 44100 Hz, stereo, s16, 700 kb/s'
    const ffmpeg = makeCommand(folder, 'ffmpeg', `echo "$3" >> '${calls}'; echo '${banner}' >&2; exit 1`)
    vi.stubEnv('FFMPEG_PATH', ffmpeg)
    onTestFinished(() => void vi.unstubAllEnvs())
    const here = join(folder, 'sound.m4a')
    writeFileSync(here, 'sound')
    const take = (sourceId: string, facts: Partial<BackfillTake>): BackfillTake => ({
      sourceId,
      recordedAt: null,
      durationSeconds: null,
      fileSizeBytes: null,
      audioPath: here,
      deviceId: 'import-folder',
      title: null,
      recorded: null,
      ...facts,
    })
    const recorded = { inputName: 'Scarlett', sampleRate: 96_000, channels: 2 }
    const blocks = await gatherCapture([
      take('in iCloud', { audioPath: join(folder, 'missing.m4a') }),
      ...Array.from({ length: 60 }, (_, at) => take(`import-${at}`, {})),
      take('rec:away', { deviceId: 'takes', audioPath: null, recorded }),
      take('rec:plain', { deviceId: 'takes', audioPath: null }),
      take('rec:here', { deviceId: 'takes', recorded }),
    ])
    expect(readFileSync(calls, 'utf8').trim().split('\n')).toEqual(Array(51).fill(here))
    expect(blocks.size).toBe(53)
    const probed = { audioFormat: 'flac', sampleRate: 44_100, channels: 2, bitrate: 700_000 }
    expect(blocks.get('import-49')).toEqual({ ...probed, imported: true })
    expect(blocks.get('rec:here')).toMatchObject({ ...probed, inputRoute: 'Scarlett', imported: false })
    const guessed = { audioFormat: 'aac', bitrate: null, imported: false }
    expect(blocks.get('rec:away')).toMatchObject({ ...guessed, sampleRate: 96_000, channels: 2 })
    expect(blocks.get('rec:plain')).toMatchObject({
      ...guessed,
      sampleRate: 48_000,
      channels: 1,
      inputRoute: null,
    })
  }))
