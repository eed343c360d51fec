/*
 * Drives a run's commands and checkpoints, and sorts the errors a cancelled run leaves behind. The
 * cases build their own control, so no state passes between them. Commands take effect at once,
 * while callers held at a checkpoint go on in later microtasks, so the order of commands and
 * awaits matters.
 */
import { expect, test } from 'vitest'
import { isAbortError, isRunCancelledError, RunControl } from './runControl.ts'

test('each command tells whether it changed anything, and a cancelled run stays so', () => {
  const control = new RunControl()
  expect([control.resume(), control.pause(), control.pause(), control.resume()]).toEqual([
    false,
    true,
    false,
    true,
  ])
  expect(control.signal.aborted).toBe(false)
  expect([control.cancel(), control.cancel(), control.pause(), control.resume()]).toEqual([
    true,
    false,
    false,
    false,
  ])
  expect([control.state, isRunCancelledError(control.signal.reason)]).toEqual(['cancelled', true])
})

test('whoever waits at a checkpoint goes on with the run, or ends with it', async () => {
  const control = new RunControl()
  await control.checkpoint()
  control.pause()
  let passed = 0
  const waiting = [1, 2, 3].map(async () => {
    await control.checkpoint()
    passed += 1
  })
  // Paused again before anyone could look: all go on waiting.
  control.resume()
  control.pause()
  // setImmediate lets pending microtasks finish first. The three woken callers have then looked
  // again, found the run paused and queued anew; without this wait, passed would be 0 even if they
  // had slipped through.
  await new Promise(setImmediate)
  expect(passed).toBe(0)
  control.resume()
  await Promise.all(waiting)
  expect(passed).toBe(3)

  control.pause()
  // allSettled takes up both promises before the cancel, so neither rejection goes unhandled.
  const ended = Promise.allSettled([control.checkpoint(), control.checkpoint()])
  control.cancel()
  for (const outcome of await ended) {
    expect(outcome.status === 'rejected' && isRunCancelledError(outcome.reason)).toBe(true)
  }
  await expect(control.checkpoint()).rejects.toThrow('Run cancelled')
})

test('a killed child counts as cancelled, not as a failed take', () => {
  const killed = Object.assign(new Error('The operation was aborted'), { name: 'AbortError' })
  expect([isAbortError(killed), isRunCancelledError(killed), isAbortError(new Error('no'))]).toEqual([
    true,
    false,
    false,
  ])
})
