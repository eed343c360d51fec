/*
 * Runs real shell commands to check when `runChild` resolves, when it rejects and what it leaves
 * behind, from plain exits to time limits, aborts and failing listeners. The two small helpers
 * beside it are checked last.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { stopClock } from '../../test/stoppedClock.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { askCommand, errorTail, runChild } from './runChild.ts'

const sh = (script: string, options = {}) => runChild('sh', ['-c', script], options)

test('answers output, error text and exit code, and feeds the input', async () => {
  const result = await sh('cat; echo oops >&2; exit 3', { input: 'übung' })
  expect(result).toMatchObject({ code: 3, stderr: 'oops\n', timedOut: false })
  expect(result.stdout.toString()).toBe('übung')
})

test('rejects when there is no such tool', async () => {
  await expect(runChild('/nowhere/tool', [])).rejects.toThrow('ENOENT')
})

test('kills at the time limit even when a grandchild holds the pipes', async () => {
  let grandchild = 0
  // The shell prints the process id of its background `sleep`, the grandchild.
  const onStdout = (text: Buffer) => {
    grandchild = Number(text)
  }
  stopClock()
  const ended = sh('sleep 600 & echo $!; wait', { timeoutMs: 100, onStdout })
  await expect.poll(() => grandchild).toBeGreaterThan(0)
  vi.advanceTimersByTime(100)
  expect(await ended).toMatchObject({ code: null, timedOut: true })
  // Still there, so nobody waited for it.
  process.kill(grandchild)
})

test('an abort rejects once the child is gone', () =>
  withTempFolder('pellucrane-test-', async (folder) => {
    const pidFile = join(folder, 'pid')
    const control = new AbortController()
    // `exec` lets `sleep` take over the shell's process id, so the file names the child itself.
    const running = sh(`echo $$ > '${pidFile}'; exec sleep 600`, { signal: control.signal })
    await expect.poll(() => existsSync(pidFile) && readFileSync(pidFile, 'utf8')).toMatch(/\d+\n/)
    control.abort()
    await expect(running).rejects.toThrow('aborted')
    // Signal 0 only asks whether the process exists.
    expect(() => process.kill(Number(readFileSync(pidFile, 'utf8')), 0)).toThrow('ESRCH')
    await expect(sh('true', { signal: control.signal })).rejects.toThrow('aborted')
  }))

// Both count as ended from outside: a signal that `runChild` didn't send, and the exit code 255.
test.each(['kill -INT $$', 'exit 255'])(
  'a tool that may have been ended together with the app is told of a second later: %s',
  async (end) => {
    const started = performance.now()
    await sh(end)
    expect(performance.now() - started).toBeGreaterThan(990)
  },
)

test('a failure in taking the output ends the child and is the answer', async () => {
  const onStdout = () => {
    throw new Error('disk full')
  }
  // The loop never ends by itself, so this settles only if the child is killed.
  await expect(sh('while :; do echo x; done', { onStdout })).rejects.toThrow('disk full')
})

test('the end of the error text is kept, where tools put the reason', () => {
  // 489 letters and the 11 characters of ` the reason` make the 500 that are kept, counted after
  // trimming.
  expect(errorTail(`${'x'.repeat(900)} the reason \n`)).toMatch(/^x{489} the reason$/)
})

test('a quick question is answered, or null', () => {
  const ask = (script: string, timeoutMs = 60_000) => askCommand('sh', ['-c', script], { timeoutMs })
  // A command that succeeds without output gives an empty string; null is for failure and the time
  // limit.
  expect([ask('echo " yes "'), ask('true'), ask('exit 1'), ask('exec sleep 600', 100)]).toEqual([
    'yes',
    '',
    null,
    null,
  ])
})
