/*
 * Checks each tuning, found by its displayed name, against the frequencies of its open strings
 * from low to high, in hertz rounded to two decimals.
 */
import { expect, test } from 'vitest'
import { TUNINGS } from './tunings.ts'

test.each([
  ['Standard', [82.41, 110, 146.83, 196, 246.94, 329.63]],
  ['Open G', [73.42, 98, 146.83, 196, 246.94, 293.66]],
  ['Open D', [73.42, 110, 146.83, 185, 220, 293.66]],
  ['DADGAD', [73.42, 110, 146.83, 196, 220, 293.66]],
])('%s has its strings', (name, hertz) => {
  const strings = TUNINGS.find((tuning) => tuning.name === name)?.strings
  expect(strings?.map(({ frequency }) => Math.round(100 * frequency) / 100)).toEqual(hertz)
})
