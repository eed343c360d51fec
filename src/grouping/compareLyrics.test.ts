/*
 * Pins down which words survive cleaning, how much text is enough to compare, and how shared
 * phrases and shared words add up to a likeness.
 */
import { expect, test } from 'vitest'
import { compareLyrics, hasUsableLyrics, normalizeTranscript, prepareLyrics } from './compareLyrics.ts'

const DOOR = 'blue door open wide'
const times = (count: number, phrase: string) => Array(count).fill(phrase).join(' ')
const alike = (one: string | null, other: string | null) =>
  compareLyrics(prepareLyrics(one), prepareLyrics(other)).score

test.each([
  ['Thank you for watching!', ''],
  ['Like and subscribe, love. (APPLAUSE)', 'love'],
  ['Subscribers  don’t\nclap: "it\'s 2"', "subscribers don t clap it's 2"],
  [times(2, DOOR), DOOR],
  ['la la la la', 'la la la la'],
  ['फूलों की घाटी', 'फूलों की घाटी'],
])('the words of %j', (text, words) => {
  // Asked twice: a pattern that remembers where it stopped would miss a find the second time.
  expect([normalizeTranscript(text), normalizeTranscript(text)]).toEqual([words, words])
})

test('a phrase the model gave four times is enough text, and its words count once', () => {
  // Four phrases of 19 characters with their spaces make 79. Cleaning halves that to 39, above the
  // 24 needed; tokenizing cleans once more and leaves the phrase once.
  expect(prepareLyrics(times(4, DOOR))).toMatchObject({ usable: true, tokens: DOOR.split(' ') })
  expect([times(2, DOOR), times(4, DOOR), '', null].map(hasUsableLyrics)).toEqual([false, true, false, false])
})

test('likeness goes from nothing to one and same text', () => {
  const verse = 'I left a lantern on the river so the water knows your name'
  const sameWords = 'the water on a river knows so I left your lantern the name'
  expect(alike(verse, `${verse.toUpperCase()}!`)).toBe(1)
  // Both use the same words equally often, so cosine is 1, but they share no three in a row: 0.6 *
  // 0 + 0.4 * 1.
  expect(alike(verse, sameWords)).toBeCloseTo(0.4)
  expect(alike(verse, 'Turn that kitchen radio down low, we are dancing')).toBe(0)
  expect(alike(DOOR, DOOR)).toBe(0)
  expect(alike(null, verse)).toBe(0)
  // Long enough to be usable, yet single letters are no tokens. Without the check for tokens,
  // cosine would be 0 / 0.
  expect(alike(times(20, 'a b c d').replaceAll(' d', ' e f'), verse)).toBe(0)
})
