/*
 * Pins down where titles are filled up and where they are cut: below five words, above twelve, and
 * above 100 characters. It also checks what counts as a placeholder, and which opening words can
 * serve as a title.
 */
import { expect, test } from 'vitest'
import { ensureDescriptiveTitle, isPlaceholderTitle, openingWordsTitle } from './descriptive.ts'

const date = 'Mar 9'
const describe = (title: string, heard: string | null = null) =>
  ensureDescriptiveTitle(title, { heard, date })
/**
 * Numbered words, "w1 w2 w3" for 3, show in a failure where the cut fell.
 */
const words = (count: number) => Array.from({ length: count }, (_, index) => `w${index + 1}`).join(' ')

// "Hello (spoken, no music)" has only four words, so the date follows; "You & me — now (sung,
// voice only)" has six without the signs, so it doesn't.
test.each([
  ['Walking Home Tonight', 'sung with guitar', 'Walking Home Tonight (sung with guitar)'],
  ['Hello', 'spoken, no music', 'Hello (spoken, no music) — Mar 9'],
  [' The end. ', null, 'The end — Mar 9'],
  ['夜の海を渡って君に会いに行くよ', 'sung with guitar', '夜の海を渡って君に会いに行くよ'],
  ['Hold on...', null, 'Hold on... — Mar 9'],
  ['You & me — now', 'sung, voice only', 'You & me — now (sung, voice only)'],
  ['Vocal take, words unclear — Jul 18', 'sung, voice only', 'Vocal take, words unclear — Jul 18'],
])('the short title %j, %s, becomes %j', (title, heard, described) => {
  expect(describe(title, heard)).toBe(described)
})

// A comma after the fifth word ends the title there, one after the first is too early. By
// characters, the cut goes back to a space only beyond position 40: in "a b c ddd…" the last one
// is at 5, so the long word itself is cut. An emoji across the limit is dropped whole.
test.each([
  [words(12), words(12)],
  [words(13), `${words(12)}…`],
  [words(16).replace('w5', 'w5,'), `${words(5)}…`],
  [`oh, ${words(16)}`, `oh, ${words(11)}…`],
  [`${words(5)}. Why? ${words(9)}`, `${words(5)}. Why?…`],
  [`${'a'.repeat(52)} ${'b'.repeat(20)}, ${'c'.repeat(30)} d e`, `${'a'.repeat(52)} ${'b'.repeat(20)}`],
  [`a b c ${'d'.repeat(100)} e`, `a b c ${'d'.repeat(94)}`],
  [`a b c ${'d'.repeat(93)}😀 e`, `a b c ${'d'.repeat(93)}`],
])('the long title %j is cut to %j', (title, cut) => {
  expect(describe(title)).toBe(cut)
})

test('placeholders are no titles, whatever stands around them', () => {
  const placeholders = [
    'New Recording 4',
    'recording 12',
    'Recording',
    '“New Recording 4.”',
    ' ',
    '2026-07-25T15:44:06Z',
  ]
  // Comparing lists instead of booleans names the titles that were judged wrongly.
  expect(placeholders.filter((title) => !isPlaceholderTitle(title))).toEqual([])
  expect(['Recording the chorus', 'Recordings', 'New recording studio'].filter(isPlaceholderTitle)).toEqual(
    [],
  )
})

test.each([
  ['so this is the one\n about the river. ', 'so this is the one about the river'],
  [words(20), `${words(12)}…`],
  [' new recording.', null],
  [' … ♪', null],
])('the take that begins with %j can be called %j', (transcript, title) => {
  expect(openingWordsTitle(transcript)).toBe(title)
})
