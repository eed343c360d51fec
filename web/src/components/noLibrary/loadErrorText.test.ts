/*
 * Checks that a reason sent as JSON is unwrapped and that other text is shown as it came.
 */
import { expect, test } from 'vitest'
import { loadErrorText } from './loadErrorText.ts'

// The text “null” is valid JSON but has no error to take out, so it is shown as it is.
test.each([
  ['{"error":"The disk is full"}', 'The disk is full'],
  ['The disk is full', 'The disk is full'],
  ['null', 'null'],
  [null, 'Unknown error'],
])('%j is shown as %j', (error, shown) => {
  expect(loadErrorText(error)).toBe(shown)
})
