/*
 * Runs real shell commands through runTool under a clock moved by hand, so that waits of minutes
 * cost no time. One case counts how often a killed tool is started, the other how long a hanging
 * one is borne. Both start the tool without awaiting it, since its promise can't settle until the
 * clock is moved on.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { stopClock } from '../../test/stoppedClock.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import type { ChildResult } from './runChild.ts'
import { runTool } from './runTool.ts'

test.each([
  [1, 0, 'heard\n', ''],
  [9, null, '', '\nIt ended before it was done.'],
])('a tool that the system ends %i times gets one more try, a little later', (times, code, heard, stderr) =>
  withTempFolder('pellucrane-test-', async (folder) => {
    stopClock()
    const tries = join(folder, 'tries')
    // Every start adds one line to the file and then kills itself unless there are more lines than
    // `times`. With 1, the second start counts 2 and gets through; with 9, both are killed and the
    // code stays null.
    const script = `echo x >> '${tries}'; [ $(wc -l < '${tries}') -gt ${times} ] || kill -KILL $$; echo heard`
    let result: ChildResult | undefined
    runTool('sh', ['-c', script]).then((ended) => {
      result = ended
    })
    // advanceTimersByTime answers vi, which is truthy, so the poll yields `result`. About twenty
    // rounds pass the 20-second pause before the second try.
    await expect.poll(() => vi.advanceTimersByTime(1000) && result).toMatchObject({ code, stderr })
    expect([result?.stdout.toString(), readFileSync(tries, 'utf8')]).toEqual([heard, 'x\nx\n'])
  }),
)

test('a tool that hangs is given up, later the more it has to hear', async () => {
  stopClock()
  const ended: string[] = []
  const hang = async (name: string, soundSeconds: number) => {
    const result = await runTool('sleep', ['600'], { soundSeconds })
    ended.push(name)
    return result
  }
  const [short, long] = [hang('short', 0), hang('long', 600)]
  // Twenty minutes is the whole patience for 0 seconds of sound. 600 seconds add 600 × 10 s, or
  // 100 minutes, which the second advance supplies.
  vi.advanceTimersByTime(20 * 60_000)
  expect(await short).toMatchObject({ timedOut: true, stderr: expect.stringContaining('It hung') })
  expect(ended).toEqual(['short'])
  vi.advanceTimersByTime(100 * 60_000)
  expect(await long).toMatchObject({ timedOut: true })
})
