/*
 * Checks names row by row: the title whose stem most takes share wins in its first spelling, else
 * the first usable title gives up to three capitalised words, or itself if it's one word.
 */
import { expect, test } from 'vitest'
import { suggestGroupName } from './groupName.ts'

test.each<[titles: (string | null)[], name: string]>([
  [['Blue Door (2)', 'blue door - take 3', 'Night Train'], 'Blue Door (2)'],
  [['Night Train', 'Blue Door', ' blue door #4 '], 'Blue Door'],
  [['midnight blue door song', 'Other'], 'Midnight Blue Door'],
  [['Hello', 'World'], 'Hello'],
  [['(2)'], '(2)'],
  [
    ['New Recording 14', null, '2026-05-03T12:00:00Z', ' new recording, May 3, 2024, 9:01 AM'],
    'Untitled song',
  ],
  [['New Recording 14', 'New Recording of Rain'], 'New Recording Of'],
])('%j are takes of %j', (titles, name) => {
  expect(suggestGroupName(titles)).toBe(name)
})
