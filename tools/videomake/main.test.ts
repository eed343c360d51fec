/*
 * Starts videomake with a shell script in place of ffmpeg, stops reading its output midway, and
 * checks that both processes end.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { makeTempFolder, removeFolder } from '../../src/filesystem/tempFolder.ts'
import { videomakeBin } from '../../src/runtime/binaries.ts'
import { makeCommand } from '../../test/standIns.ts'

const isRunning = (pid: number) => {
  try {
    // Signal 0 only asks whether the process exists, and throws if it doesn't.
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

test('when the app has quit, the tool and its ffmpeg end too', async () => {
  const folder = makeTempFolder('videomake-test-')
  // Like the real one, it goes on when nobody reads it.
  const endless = `case "$*" in
    *-progress*) trap '' PIPE; echo $$ > '${folder}/pid'
      while [ -e '${folder}' ]; do echo out_time_us=1; sleep 0.1; done 2> /dev/null ;;
    *) echo 'Duration: 00:00:05.00' >&2 ;;
  esac`
  // The script loops only while the folder exists, so removing it also ends a script that a failed
  // test left running.
  onTestFinished(() => removeFolder(folder))
  const tool = spawn(videomakeBin(), ['/sound.wav', join(folder, 'sound.m4a'), '--audio-only'], {
    env: { ...process.env, FFMPEG_PATH: makeCommand(folder, 'ffmpeg', endless) },
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  // Listening starts before the output is read, or the exit could pass unnoticed and the wait
  // never end.
  const ended = once(tool, 'exit')
  let told = ''
  for await (const chunk of tool.stdout) {
    told += chunk
    // Leaving the loop closes the pipe.
    if (told.includes('progress')) break
  }
  await ended
  const ffmpeg = Number(readFileSync(join(folder, 'pid'), 'utf8'))
  await expect.poll(() => isRunning(ffmpeg)).toBe(false)
})
