/*
 * Pins down how two titles are compared by shared words, with the measure the same whichever comes
 * first.
 */
import { expect, test } from 'vitest'
import { hasTokenHit, titleSimilarity } from './score.ts'

test.each([
  ['River Song', 'river song!', 1, true],
  ['The River', 'Down by the river in May', 1 / 4, true],
  ['The Harbour', 'The River', 0, false],
  ['When I', 'If I', 1 / 3, true],
  ['Éste río', 'este rio', 0, false],
  ['River', '…', 0, false],
  ['', '', 0, false],
])('%j and %j have %s of their words in common', (hidden, made, similarity, hit) => {
  // "When I" and "If I" share one of three distinct words, hence 1/3.
  expect(titleSimilarity(hidden, made)).toBeCloseTo(similarity, 9)
  expect(titleSimilarity(made, hidden)).toBeCloseTo(similarity, 9)
  expect(hasTokenHit(hidden, made)).toBe(hit)
})
