/*
 * The row index counts from zero: 95 needs 96 rows, which round up to four pages, 120.
 */
import { expect, test } from 'vitest'
import { pageLimitFor } from './pageLimit.ts'

test.each([
  ['no open row', -1, 30, 30],
  ['an open row further down', 95, 30, 120],
  ['one that is drawn already', 95, 180, 180],
  ['the last row of a page', 29, 30, 30],
  ['one too far down', 320, 30, 30],
])('with %s', (_what, openRow, limit, drawn) => {
  expect(pageLimitFor(openRow, limit)).toBe(drawn)
})
