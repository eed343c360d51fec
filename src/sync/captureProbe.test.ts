/*
 * Checks how ffmpeg's printed description of a file becomes facts about its sound. A table feeds
 * hand-made banners straight to the parser, then one real file is encoded and probed through
 * ffmpeg itself.
 */
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { stopClock } from '../../test/stoppedClock.ts'
import { runFfmpeg } from '../audio/runFfmpeg.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { parseCaptureBanner, probeCapture } from './captureProbe.ts'

const DURATION = '  Duration: 00:00:04.00, start: 0.000000, bitrate: 163 kb/s\n'
const audio = (description: string) => `${DURATION}  Stream #0:0[0x1](und): Audio: ${description}\n`

// The PCM row names no bitrate on its stream line, so the container's 163 kb/s counts and gives
// 163000. The opus row has neither Hz nor any bitrate left: the rate falls to 0, the missing
// layout to one channel, the bitrate to null.
test.each([
  [audio('aac (LC) (mp4a / 0x6134706D), 22050 Hz, mono, fltp, 34 kb/s (default)'), 'aac', 22050, 1, 34_000],
  [audio('pcm_s16le, 48000 Hz, 5.1, s16'), 'pcm_s16le', 48_000, 6, 163_000],
  [audio('flac, 44100 Hz, 6 channels (FL+FR+FC+LFE+BL+BR), s16, 700 kb/s'), 'flac', 44_100, 6, 700_000],
  [audio('opus, fltp').replace('163 kb/s', 'N/A'), 'opus', 0, 1, null],
])('%s', (banner, audioFormat, sampleRate, channels, bitrate) =>
  expect(parseCaptureBanner(banner)).toEqual({ audioFormat, sampleRate, channels, bitrate }),
)

test('a real file is described; one without sound, and one that nothing can read, are not', () =>
  withTempFolder('pellucrane-probe-', async (folder) => {
    stopClock()
    const path = join(folder, 'Träume & more.m4a')
    await runFfmpeg(['-f', 'lavfi', '-i', 'sine=d=1:r=22050', '-ac', '2', '-c:a', 'aac', path])
    expect(await probeCapture(path)).toEqual({
      audioFormat: 'aac',
      sampleRate: 22_050,
      channels: 2,
      bitrate: expect.any(Number),
    })
    expect(await probeCapture(import.meta.filename)).toBeNull()
    // The same path was described just above, so this null comes from the ffmpeg that can't be
    // started.
    vi.stubEnv('FFMPEG_PATH', join(folder, 'missing'))
    onTestFinished(() => void vi.unstubAllEnvs())
    expect(await probeCapture(path)).toBeNull()
  }))
