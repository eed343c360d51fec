/*
 * Checks printed dates and times: an unreadable day comes back as it was, an unreadable time as an
 * empty text.
 */
import { expect, test } from 'vitest'
import { longDate, shortDate, timeOfDay } from './memoDates.ts'

test('days and times as people write them', () => {
  expect([shortDate('2025-01-05'), longDate('2025-01-05')]).toEqual(['Jan 5', 'Jan 5, 2025'])
  expect([shortDate('soon'), longDate('soon')]).toEqual(['soon', 'soon'])
  expect([timeOfDay('2025-01-05T20:28:00'), timeOfDay('soon')]).toEqual(['8:28 PM', ''])
})
