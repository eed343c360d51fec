/*
 * Checks how titles are tidied, broken into two lines and shortened.
 */
import { expect, test } from 'vitest'
import { titleLines } from './words.ts'

// Eleven “la” with their spaces are 32 characters of 0.55, or 17.6 of 18.
test.each([
  ['', []],
  [' Quay\n song ', ['Quay song']],
  ['What the harbour said to me last winter', ['What the harbour said to me', 'last winter']],
  ['la '.repeat(40), ['la la la la la la la la la la la', 'la la la la la la la la la la la…']],
  ['海'.repeat(50), ['海'.repeat(18), `${'海'.repeat(18)}…`]],
  ['🌊'.repeat(20), ['🌊'.repeat(18), '🌊🌊']],
])('%j is written as %j', (title, lines) => {
  expect(titleLines(title)).toEqual(lines)
})
