/*
 * Builds its dates from local parts, which `dateAndTime` reads back, so the time zone doesn't
 * matter.
 */
import { expect, test } from 'vitest'
import { dateAndTime } from './dates.ts'

test.each([
  [new Date(2026, 9, 22, 14, 15), 'Oct 22, 2026, 2:15 PM'],
  [new Date(2026, 0, 1, 0, 5), 'Jan 1, 2026, 12:05 AM'],
  [new Date(2026, 11, 31, 12, 0), 'Dec 31, 2026, 12:00 PM'],
])('%s', (date, text) => {
  expect(dateAndTime(date)).toBe(text)
})
