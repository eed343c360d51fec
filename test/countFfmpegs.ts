import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { ffmpegBin } from '../src/runtime/binaries.ts'
import { makeCommand } from './standIns.ts'

/** Has the app use an ffmpeg that notes when it comes and goes. Answers how many there were at most at a time. */
export function countFfmpegs(folder: string) {
  const log = join(folder, 'ffmpegs')
  const noted = `echo 1 >> '${log}'; sleep 0.2; '${ffmpegBin()}' "$@"; code=$?; echo -1 >> '${log}'; exit $code`
  vi.stubEnv('FFMPEG_PATH', makeCommand(folder, 'noted-ffmpeg', noted))
  onTestFinished(() => void vi.unstubAllEnvs())
  return () => {
    let now = 0
    return Math.max(
      ...readFileSync(log, 'utf8')
        .trim()
        .split('\n')
        .map((change) => (now += Number(change))),
    )
  }
}
