import { expect, test } from 'vitest'
import { applyTriageTags, isHoldRating, isKeepRating, ratingColor, triageTier } from './rating.ts'

test('keepers come first, whatever else is on them', () => {
  expect([['Hold', 'Keepers'], ['keepers'], [], ['Maybe'], ['HOLD']].map(triageTier)).toEqual([0, 0, 1, 1, 2])
})

test.each([
  ['hold', ['keepers', 'Demo'], ['Demo', 'Hold']],
  ['keepers', ['Keepers', 'Demo', 'Keepers'], ['Demo', 'Keepers']],
  ['backlog', ['Hold', 'Maybe', 'Mined'], ['Maybe', 'Mined']],
] as const)('%s replaces the triage tag and no other', (triage, tags, sorted) => {
  expect(applyTriageTags(tags, triage)).toEqual(sorted)
})

test('ratings of older libraries', () => {
  expect([7, 6, 0, null].map(isKeepRating)).toEqual([true, false, false, false])
  expect([7, 6, 0, null].map(isHoldRating)).toEqual([false, true, true, false])
  expect([-3, 5, 12].map(ratingColor)).toEqual(['rgb(234, 179, 8)', 'rgb(128, 140, 30)', 'rgb(22, 101, 52)'])
})
