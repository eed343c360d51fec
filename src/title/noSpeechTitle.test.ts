/*
 * Checks that the style picks the wording and a readable time adds its day.
 */
import { expect, test } from 'vitest'
import { noSpeechFallbackTitle } from './noSpeechTitle.ts'

// Built from local parts, so five past midnight on Jul 18 stays Jul 18 in whatever time zone this
// runs.
test.each([
  ['Sung', new Date(2026, 6, 18, 0, 5).toISOString(), 'Vocal take, words unclear — Jul 18'],
  ['Spoken', new Date(2026, 11, 31, 23, 55).toISOString(), 'Voice note, words unclear — Dec 31'],
  ['Unknown', null, 'Untitled take, nothing clear'],
  [null, 'yesterday', 'Untitled take, nothing clear'],
] as const)('a take without words, %s, of %s', (contentStyle, recordedAt, title) => {
  expect(noSpeechFallbackTitle(contentStyle, recordedAt)).toBe(title)
})
