/*
 * Moves a faked clock through timer steps, then in one leap.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { startAwakeClock } from './awakeClock.ts'

test('hours of work are counted, and a night of sleep is not', () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] })
  onTestFinished(() => void vi.useRealTimers())
  const clock = startAwakeClock()
  vi.advanceTimersByTime(7_203_000)
  expect(clock.now()).toBe(7_203_000)

  // The leap adds no more than the cap of 10,000 ms, so the clock then tells 7,213,000.
  const asleep = performance.now() + 28_800_000
  vi.spyOn(performance, 'now').mockImplementation(() => asleep)
  expect(clock.now()).toBeLessThan(7_220_000)
  clock.stop()
  expect(vi.getTimerCount()).toBe(0)
})
