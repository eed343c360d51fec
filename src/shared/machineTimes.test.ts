/*
 * Checks which line times count as heard and which only give places in the list.
 */
import { expect, test } from 'vitest'
import { hasMachineTimes } from './machineTimes.ts'

test.each([
  [[], false],
  [[0], false],
  [[3.5], true],
  [[0, 1, 2], false],
  [[12, 12, 12], false],
  [[0, 1, 2.5], true],
  [[0, Number.NaN], false],
])('the times %j were heard: %s', (times, heard) => {
  expect(hasMachineTimes(times.map((t) => ({ t, text: 'la' })))).toBe(heard)
})

test('a blank line takes its time from the one before, which is no sign of a machine', () => {
  // The times are 0, 0, 1, 2; without the blank line's, each equals its place.
  const typed = ['la', '', 'la', 'la'].map((text, at) => ({ t: Math.max(0, at - 1), text }))
  expect(hasMachineTimes(typed)).toBe(false)
})
