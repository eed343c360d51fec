/*
 * Checks that stored, dragged and keyed widths come out whole and within 476 to 560.
 */
import { expect, test } from 'vitest'
import {
  archiveWidthForKey,
  dragArchiveWidth,
  filterRowColumnWidth,
  parseArchiveWidth,
} from './archiveWidth.ts'

test.each([
  [null, 476],
  [' ', 476],
  ['wide', 476],
  ['9999', 560],
  ['500.4', 500],
])('a stored width of %s', (stored, width) => {
  expect(parseArchiveWidth(stored)).toBe(width)
})

test('the separator moves within its bounds', () => {
  expect(dragArchiveWidth(500, 700, 730)).toBe(530)
  expect(dragArchiveWidth(500, 700, 100)).toBe(476)
  expect(['ArrowLeft', 'ArrowRight', 'Home', 'End', 'a'].map((key) => archiveWidthForKey(480, key))).toEqual([
    476,
    488,
    476,
    560,
    null,
  ])
})

test('the column is never narrower than its chips', () => {
  // 479.3 and the slack of 25 make 504.3, rounded up to 505; 0 and NaN count as not measured and
  // give the minimum.
  expect([479.3, 300, 0, Number.NaN].map(filterRowColumnWidth)).toEqual([505, 476, 476, 476])
})
