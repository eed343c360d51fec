import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { withTempFolder } from '../../src/filesystem/tempFolder.ts'
import { makeCommand } from '../../test/standIns.ts'
import { stopClock } from '../../test/stoppedClock.ts'
import { measureSeconds } from './measureSeconds.ts'

test('a sound is measured also when a busy machine takes long to look into it', () =>
  withTempFolder('videomake-test-', async (folder) => {
    stopClock()
    const [isAsked, mayAnswer] = [join(folder, 'asked'), join(folder, 'answer')]
    const slowly = `touch '${isAsked}'; until [ -e '${mayAnswer}' ]; do sleep 0.1; done; echo 'Duration: 00:00:05.00' >&2`
    vi.stubEnv('FFMPEG_PATH', makeCommand(folder, 'ffmpeg', slowly))
    onTestFinished(() => void vi.unstubAllEnvs())
    const measured = measureSeconds('/sound.wav')
    await expect.poll(() => existsSync(isAsked)).toBe(true)
    vi.advanceTimersByTime(30_000)
    writeFileSync(mayAnswer, '')
    expect(await measured).toBe(5)
  }))
