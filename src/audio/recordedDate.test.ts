/*
 * Checks which dates are read from file names, and that the file's own creation date is used where
 * a name gives none.
 */
import { expect, test } from 'vitest'
import { bestRecordedAt, dateFromFileName } from './recordedDate.ts'

// In the fifth name the year-first pattern matches 31 February, so the valid date after it isn't
// tried.
test.each([
  ['20161205 143000.m4a', '2016-12-05'],
  ['2022-09-19 14.53.m4a', '2022-09-19'],
  ['09.19.2022_1453PM.m4a', '2022-09-19'],
  ['idea_2024_02.29.wav', '2024-02-29'],
  ['2022-02-31 or 09.19.2022.m4a', null],
  ['20161205143000.m4a', null],
  ['1989-12-05.m4a', null],
  ['Take 7.m4a', null],
])('the day in the name %s', (name, day) => {
  expect(dateFromFileName(name)).toBe(day && `${day}T12:00:00.000Z`)
  const createdAt = '2001-01-01T00:00:00.000Z'
  expect(bestRecordedAt(name, { createdAt })).toBe(day ? `${day}T12:00:00.000Z` : createdAt)
})
