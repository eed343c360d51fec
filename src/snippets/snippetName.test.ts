/*
 * Pins a clip's name with and without a usable title or date.
 */
import { expect, test } from 'vitest'
import { snippetName } from './snippetName.ts'

/**
 * Ten in the evening by the local clock, when the date in UTC may already be the next day's.
 */
const at = (...parts: [number, number, number]) => new Date(...parts, 22).toISOString()

test.each([
  ['My Old', at(2026, 5, 23), 'clip from "My Old" | 6/23/26'],
  ['  ', at(2027, 0, 5), 'clip | 1/5/27'],
  [null, null, 'clip'],
  ['My Old', 'some day', 'clip from "My Old"'],
  ['My Old', new Date(-1e14).toISOString(), 'clip from "My Old"'],
])('a clip of %j recorded at %s is called %s', (title, recordedAt, name) => {
  expect(snippetName(title, recordedAt)).toBe(name)
})
