/*
 * Walks one scheduler through its life on a fake clock: used twice, held up by work, ended, then
 * used again and cancelled. The steps build on each other, so their order and times matter.
 */
import { expect, test, vi } from 'vitest'
import { createTitleModelIdleScheduler } from './idleScheduler.ts'

test('the countdown begins anew with each use and while there is work, and ends once', async () => {
  vi.useFakeTimers()
  try {
    let busy = false
    // The rejection must be swallowed by the scheduler, or it would surface as an unhandled one.
    const onIdle = vi.fn(() => Promise.reject(new Error('nobody minds')))
    const idle = createTitleModelIdleScheduler({ onIdle, isBusy: () => busy })
    expect([idle.isIdle(), idle.deadline()]).toEqual([true, null])

    idle.noteActivity()
    vi.advanceTimersByTime(59_000)
    idle.noteActivity()
    expect(idle.deadline()).toBe(Date.now() + 60_000)
    vi.advanceTimersByTime(59_000)
    expect([idle.isIdle(), onIdle.mock.calls.length]).toEqual([false, 0])

    busy = true
    // The countdown ends while busy, so a full minute starts anew although the work is over right
    // after.
    vi.advanceTimersByTime(1000)
    busy = false
    vi.advanceTimersByTime(59_999)
    expect(onIdle).not.toHaveBeenCalled()
    vi.advanceTimersByTime(1)
    expect([onIdle.mock.calls.length, idle.isIdle(), idle.deadline()]).toEqual([1, true, null])

    idle.noteActivity()
    // Cancelling stops the countdown but doesn't forget the last use: it's idle only after a
    // minute, and `onIdle` isn't called again.
    idle.cancel()
    vi.advanceTimersByTime(30_000)
    expect([idle.isIdle(), idle.deadline()]).toEqual([false, null])
    vi.advanceTimersByTime(60_000)
    expect([idle.isIdle(), onIdle.mock.calls.length]).toEqual([true, 1])
  } finally {
    vi.useRealTimers()
  }
})
