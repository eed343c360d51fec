/*
 * Checks how a title is told from the words below it: spaces never matter, and capitals matter to
 * sameTitle but not to bodyWithoutTitle.
 */
import { expect, test } from 'vitest'
import { bodyWithoutTitle, sameTitle, titleFromBodyText } from './noteTitles.ts'

// Only the first written line can be the title, and it goes once: of two equal lines the second
// stays. Any of the titles may match.
test.each([
  ['Blue  door\n\nKnock\n', ['blue door'], 'Knock'],
  ['\n\nBlue door\r\rKnock', ['Red door', 'Blue\u00a0door '], 'Knock'],
  ['Knock\nBlue door', ['Blue door'], 'Knock\nBlue door'],
  ['Blue door\nBlue door', ['Blue door'], 'Blue door'],
  ['Blue door', ['Blue door'], ''],
  [' \n\n', ['', 'Blue door'], ''],
])('the text %j under %j is %j', (text, titles, body) => {
  expect(bodyWithoutTitle(text, titles)).toBe(body)
})

test('a title comes back from Notes with single spaces, but with its capitals', () => {
  expect(sameTitle(' Blue \t door', 'Blue\u00a0door')).toBe(true)
  expect(sameTitle('Blue door', 'Blue Door')).toBe(false)
})

test('a note without a name is called by its first line that says something', () => {
  expect([titleFromBodyText('  \n\n  Verse one \nmore'), titleFromBodyText(' \n')]).toEqual([
    'Verse one',
    null,
  ])
})
