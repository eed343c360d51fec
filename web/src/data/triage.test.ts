/*
 * Checks the sorting tiers and the swapping of triage tags, with tags in mixed case.
 */
import { expect, test } from 'vitest'
import { applyTriageTags, triageTier } from './triage.ts'

test('keepers come first, whatever else is on them', () => {
  expect([['Hold', 'Keepers'], ['keepers'], [], ['Maybe'], ['HOLD']].map(triageTier)).toEqual([0, 0, 1, 1, 2])
})

test.each([
  ['hold', ['keepers', 'Demo'], ['Demo', 'Hold']],
  ['keepers', ['Keepers', 'Demo', 'Keepers'], ['Demo', 'Keepers']],
  ['backlog', ['Hold', 'Maybe', 'Mined'], ['Maybe', 'Mined']],
] as const)('%s replaces the triage tag and no other', (triage, tags, sorted) => {
  // Old triage tags go in every spelling, even doubled ones, and the new one lands at the end.
  expect(applyTriageTags(tags, triage)).toEqual(sorted)
})
