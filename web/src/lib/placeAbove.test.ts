/*
 * Checks placeAbove with its default gap of 10 and margin of 8.
 */
import { expect, test } from 'vitest'
import { placeAbove } from './placeAbove.ts'

const DIALOG = { width: 384, height: 180 }

// First row: left is 500 - 384 / 2 = 308, top is 400 - 10 - 180 = 210. With bottom at 100, above
// would be -90, so it goes to 110; in the low window that ends at 290, past 242, so top is 8.
test.each([
  ['above the point', { x: 500, bottom: 400 }, { width: 1000, height: 700 }, { left: 308, top: 210 }],
  ['below it near the top', { x: 500, bottom: 100 }, { width: 1000, height: 700 }, { left: 308, top: 110 }],
  [
    'at the margin of a low window',
    { x: 500, bottom: 100 },
    { width: 1000, height: 250 },
    { left: 308, top: 8 },
  ],
  ['inside the left edge', { x: 50, bottom: 400 }, { width: 1000, height: 700 }, { left: 8, top: 210 }],
  ['inside the right edge', { x: 990, bottom: 400 }, { width: 1000, height: 700 }, { left: 608, top: 210 }],
  [
    'from the left of a narrow window',
    { x: 150, bottom: 400 },
    { width: 300, height: 700 },
    { left: 8, top: 210 },
  ],
])('a dialog stands %s', (_where, point, window, place) => {
  expect(placeAbove(point, DIALOG, window)).toEqual(place)
})
