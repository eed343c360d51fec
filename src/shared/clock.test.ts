/*
 * Puts the same seconds through both clocks: 59.6 is floored to 0:59 but rounded to 1:00.
 */
import { expect, test } from 'vitest'
import { elapsedClock, nearestClock } from './clock.ts'

test.each([
  [59.6, '0:59', '1:00'],
  [118.4, '1:58', '1:58'],
  [3600, '60:00', '60:00'],
  [-3, '0:00', '0:00'],
  [Number.NaN, '0:00', '0:00'],
])('%s seconds', (seconds, elapsed, nearest) => {
  expect(elapsedClock(seconds)).toBe(elapsed)
  expect(nearestClock(seconds)).toBe(nearest)
})
