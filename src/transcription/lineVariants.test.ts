/*
 * Checks how many families of like lines contentFamilyCount finds in a text.
 */
import { expect, test } from 'vitest'
import { contentFamilyCount } from './lineVariants.ts'

// In the second row 'a b' is too short for the line of eight words (2 × 2 < 8), but the four words
// between link all three.
test.each<[string, string[], number]>([
  [
    'a line and the same with something before and after',
    ['down the river', 'Oh, down the river tonight'],
    1,
  ],
  ['variants of variants', ['a b', 'a b c d', 'a b c d e f g h'], 1],
  ['a hook of one word within long lines', ['and stay', 'I want you to stay', 'why do you stay'], 3],
  ['words that only begin alike', ['a riverbed', 'a river'], 2],
  ['quoted and plain', ["'cause I don't", 'cause I don’t', "cause I don't"], 2],
  ['nothing but filler', ['Oh yeah', 'na na na yeah', '...'], 1],
  ['no words', ['...', ''], 0],
])('%s', (_, lines, count) => {
  expect(contentFamilyCount(lines.join('\n'))).toBe(count)
})
