/*
 * Runs `resolveEffectiveCategory` on rows that each give what is known, the category expected and
 * whose word it was.
 */
import { expect, test } from 'vitest'
import { resolveEffectiveCategory } from './categories.ts'

// The user's word is trimmed and wins unless blank or 'Uncategorized'. Lower-case 'lyric' isn't a
// known category, so 'Spoken' decides.
test.each([
  [{ userCategory: ' Lyric ', suggestedCategory: 'Other' }, 'Lyric', 'user'],
  [{ userCategory: ' Sea shanty ' }, 'Sea shanty', 'user'],
  [{ userCategory: 'Uncategorized', suggestedCategory: 'Other', contentStyle: 'Sung' }, 'Other', 'machine'],
  [{ userCategory: '  ', suggestedCategory: 'lyric', contentStyle: 'Spoken' }, 'Spoken Idea', 'machine'],
  [{ suggestedCategory: 'Uncategorized', contentStyle: 'Mixed' }, 'Song Sketch', 'machine'],
  [{ userCategory: null, suggestedCategory: null, contentStyle: 'Unknown' }, 'Uncategorized', 'machine'],
])('the category of %o', (known, category, categorySource) => {
  expect(resolveEffectiveCategory(known)).toEqual({ category, categorySource })
})
