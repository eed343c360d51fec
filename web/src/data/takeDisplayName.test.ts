/*
 * Checks which titles are read as a moment and shown as a date, and which stay as they are.
 */
import { expect, test } from 'vitest'
import { takeDisplayName } from './takeDisplayName.ts'

test.each([
  [null, 'Untitled take'],
  ['   ', 'Untitled take'],
  [' Harbour ', 'Harbour'],
  ['2017-02-17T12:55:16Z', 'Memo from Feb 17, 2017'],
  ['2017-02-17T23:30:00.123-0200', 'Memo from Feb 18, 2017'],
  ['2017-02-17', '2017-02-17'],
  ['2017-02-17T12:55 demo', '2017-02-17T12:55 demo'],
  ['2017-13-45T99:99', '2017-13-45T99:99'],
])('%s is %s', (title, name) => {
  // The fixed zone makes the days predictable: 23:30 at -0200 is already 01:30 on the 18th in UTC.
  // The title with month 13 fits the pattern but is no date, so it stays.
  expect(takeDisplayName(title, 'UTC')).toBe(name)
})

test('a time that names no zone is one of this Mac’s own', () => {
  expect(takeDisplayName('2017-02-17 00:30')).toBe('Memo from Feb 17, 2017')
  expect(takeDisplayName('2017-02-17 23:30')).toBe('Memo from Feb 17, 2017')
})
