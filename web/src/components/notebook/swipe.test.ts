import { expect, test } from 'vitest'
import { nextSwipeOffset, startsSwipe, swipeOutcome } from './swipe.ts'

test.each([
  [5, 0, false],
  [8, 9, false],
  [8, 2, true],
  [-8, -2, true],
])('a wheel event of %d sideways and %d down starts a swipe: %s', (deltaX, deltaY, starts) => {
  expect(startsSwipe(deltaX, deltaY)).toBe(starts)
})

test.each([
  [[100, 100], 'left'],
  [[100], null],
  [[-60, -50], 'right'],
  [[200, -80], null],
])('a swipe of %j ends %s', (deltas, outcome) => {
  expect(swipeOutcome(deltas.reduce(nextSwipeOffset, 0))).toBe(outcome)
})
