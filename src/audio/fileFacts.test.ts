/*
 * Checks the reading of ffmpeg's description on written lines, then the probing of files. The
 * second test goes from the real ffmpeg to a command that hangs and on to one that doesn't exist,
 * and both must give the same empty facts. Its timers stand still, so the time-out comes only when
 * the test moves the clock.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { makeCommand } from '../../test/standIns.ts'
import { stopClock } from '../../test/stoppedClock.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { ffmpegBin } from '../runtime/binaries.ts'
import { runChild } from '../runtime/runChild.ts'
import { parseFileFacts, probeFileFacts } from './fileFacts.ts'

// The second length is 3600 + 120 + 3.4561 s, kept to three decimals. A length of zero counts as
// unknown, the first of two dates wins, and 1970 lies before the first believable year.
test.each([
  ['  Duration: 00:00:03.20, start: 0', 3.2, null],
  ['  Duration: 01:02:03.4561, start: 0', 3723.456, null],
  ['  Duration: 00:00:00.00, bitrate', null, null],
  ['  Duration: N/A', null, null],
  ['creation_time   : 2016-12-05T10:00:00.5Z\n creation_time : 2020-01-01', null, '2016-12-05T10:00:00.500Z'],
  ['creation_time   : 1970-01-01T00:00:00Z', null, null],
  ['creation_time   : yesterday', null, null],
])('%s', (description, durationSeconds, createdAt) => {
  expect(parseFileFacts(description)).toEqual({ durationSeconds, createdAt })
})

test('ffmpeg tells the facts of a real file, and a file that is no sound has none', () =>
  withTempFolder('pellucrane-test-', async (folder) => {
    stopClock()
    const path = join(folder, 'Träume & more.m4a')
    const date = 'creation_time=2019-03-04T05:06:07Z'
    await runChild(ffmpegBin(), ['-f', 'lavfi', '-i', 'sine=d=1.5', '-metadata', date, path])
    const { durationSeconds, createdAt } = await probeFileFacts(path)
    expect(durationSeconds).toBeCloseTo(1.5, 1)
    expect(createdAt).toBe('2019-03-04T05:06:07.000Z')
    const nothing = { durationSeconds: null, createdAt: null }
    // This test's own source serves as the file that is no sound.
    expect(await probeFileFacts(import.meta.filename)).toEqual(nothing)

    const hangs = join(folder, 'hangs')
    // The duration is printed before the hang, and must not be taken from a probe that timed out.
    // The touched file tells that the command has come that far, and exec lets sleep replace the
    // shell, so that a kill hits the sleep itself.
    const hanging = `echo "Duration: 00:00:09.00" >&2; touch '${hangs}'; exec sleep 600`
    vi.stubEnv('FFMPEG_PATH', makeCommand(folder, 'ffmpeg', hanging))
    onTestFinished(() => void vi.unstubAllEnvs())
    const probed = probeFileFacts(path)
    await expect.poll(() => existsSync(hangs)).toBe(true)
    // As long as the default time-out of a probe.
    vi.advanceTimersByTime(3000)
    expect(await probed).toEqual(nothing)
    vi.stubEnv('FFMPEG_PATH', join(folder, 'missing'))
    expect(await probeFileFacts(path)).toEqual(nothing)
  }))
