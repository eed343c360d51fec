import { expect, onTestFinished, test, vi } from 'vitest'
import { withTempFolder } from '../../src/filesystem/tempFolder.ts'
import { makeHeldCommand } from '../../test/standIns.ts'
import { stopClock } from '../../test/stoppedClock.ts'
import { measureSeconds } from './measureSeconds.ts'

test('a sound is measured also when a busy machine takes long to look into it', () =>
  withTempFolder('videomake-test-', async (folder) => {
    stopClock()
    const ffmpeg = makeHeldCommand(folder, 'ffmpeg', "echo 'Duration: 00:00:05.00' >&2")
    vi.stubEnv('FFMPEG_PATH', ffmpeg.path)
    onTestFinished(() => void vi.unstubAllEnvs())
    const measured = measureSeconds('/sound.wav')
    await ffmpeg.hasBegun()
    // Half of the 60,000 ms that measureSeconds gives its probe, passed while the command is
    // running.
    vi.advanceTimersByTime(30_000)
    ffmpeg.release()
    expect(await measured).toBe(5)
  }))
