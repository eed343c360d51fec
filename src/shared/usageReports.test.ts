/*
 * Tries counts on both sides of each bucket's end, which still belongs to it: 50 falls in 1-50, 51
 * in the next.
 */
import { expect, test } from 'vitest'
import { librarySizeBucket } from './usageReports.ts'

test.each([
  [0, '0'],
  [1, '1-50'],
  [50, '1-50'],
  [51, '51-200'],
  [200, '51-200'],
  [201, '201-1000'],
  [1000, '201-1000'],
  [1001, '1001+'],
])('a library of %d recordings is one of %s', (recordings, bucket) => {
  expect(librarySizeBucket(recordings)).toBe(bucket)
})
