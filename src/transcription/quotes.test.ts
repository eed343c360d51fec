/*
 * Checks that a line loses only a pair of double quotes with none inside, and a whole text only by
 * majority.
 */
import { expect, test } from 'vitest'
import { stripMajorityWrappingQuotes, stripWrappingQuotes } from './quotes.ts'

test.each([
  ['"I walked out"', 'I walked out'],
  [' “ I walked out ” ', 'I walked out'],
  ['"stay" she said "go"', '"stay" she said "go"'],
  ['“stay', '“stay'],
  [" 'stay' ", " 'stay' "],
  ['" "', '" "'],
  ['"', '"'],
])('%s becomes %s', (line, stripped) => {
  expect(stripWrappingQuotes(line)).toBe(stripped)
})

test('quotes go when most of the written lines have them', () => {
  expect(stripMajorityWrappingQuotes(['"one"', '', '“two”', 'three', '"four"'])).toEqual([
    'one',
    '',
    'two',
    'three',
    'four',
  ])
  // Two of four written lines are quoted, and 2 × 2 is not more than 4. The blank one isn't
  // counted.
  const halfQuoted = ['"one"', '"two"', 'three', 'four', '']
  expect(stripMajorityWrappingQuotes(halfQuoted)).toEqual(halfQuoted)
})
