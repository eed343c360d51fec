/*
 * Checks that 7 parts keep from hold, null is neither, and colours stop changing outside 0 to 10.
 */
import { expect, test } from 'vitest'
import { isHoldRating, isKeepRating, ratingColor } from './rating.ts'

test('ratings of older libraries', () => {
  expect([7, 6, 0, null].map(isKeepRating)).toEqual([true, false, false, false])
  expect([7, 6, 0, null].map(isHoldRating)).toEqual([false, true, true, false])
  expect([-3, 5, 12].map(ratingColor)).toEqual(['rgb(234, 179, 8)', 'rgb(128, 140, 30)', 'rgb(22, 101, 52)'])
})
