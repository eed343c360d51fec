/*
 * Runs the measurement of the notes sync in a child process with an empty temporary home, and
 * takes its times from the last line it prints. A child that fails ends the bench with the tail of
 * its error output.
 */
import { fileURLToPath } from 'node:url'
import { withTempFolder } from '../src/filesystem/tempFolder.ts'
import { errorTail, runChild } from '../src/runtime/runChild.ts'

const measure = () =>
  withTempFolder('bench-notes-', async (home): Promise<{ ours: number; limit: number }> => {
    const script = fileURLToPath(new URL('./notesSync.js', import.meta.url))
    const env = { ...process.env, PELLUCRANE_HOME: home }
    const { code, stdout, stderr } = await runChild(process.execPath, [script], { env })
    if (code !== 0) throw new Error(errorTail(stderr))
    return JSON.parse(stdout.toString('utf8').trim().split('\n').at(-1) ?? '')
  })

export default [
  {
    name: 'reading 3000 notes again, of which none has changed',
    limitName: 'listing them and writing their rows',
    aim: 1.5,
    run: measure,
  },
]
