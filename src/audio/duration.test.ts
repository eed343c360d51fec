/*
 * Pins which length stands in for one that can't be believed, and how a window shrinks towards a
 * recording's end.
 */
import { expect, it } from 'vitest'
import { durationOr30, windowLength } from './duration.ts'

// Zero and NaN are falsy and become 30, while -3 is truthy and is only raised to 0.5.
it.each([
  [undefined, 30],
  [null, 30],
  [0, 30],
  [Number.NaN, 30],
  [0.2, 0.5],
  [-3, 0.5],
  [61.5, 61.5],
])('takes a length of %s for %s seconds', (known, taken) => {
  expect(durationOr30(known)).toBe(taken)
})

it.each([
  [12, 9, 60, 12],
  [12, 55, 60, 5],
  [12, 60, 60, 0.5],
])('a window of %s s from %s s into %s s has %s s', (wanted, start, duration, length) => {
  expect(windowLength(wanted, start, duration)).toBe(length)
})
