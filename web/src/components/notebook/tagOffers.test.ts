import { expect, test } from 'vitest'
import { DEFAULT_TRIAGE_LABELS } from '../../data/triage.ts'
import { offeredTags, tagRefusal } from './tagOffers.ts'

test('what the recording has already is not offered, whatever its case', () => {
  expect(offeredTags(['Bridge', 'Verse', 'Verse 2'], ['verse'], ' VE')).toEqual(['Verse 2'])
  expect(offeredTags([], ['Hook'], 'o')).toEqual(['Chorus', 'Acoustic'])
})

const FULL = Array.from({ length: 15 }, (_, index) => `Tag ${index}`)

test.each([
  ['a new name', 'Rain', ['Verse'], false],
  ['the name of a triage tag', 'keepers', [], true],
  ['the name the user gave one', 'Later', [], true],
  ['a sixteenth name', 'Rain', FULL, true],
  ['one of the fifteen', 'tag 3', FULL, false],
])('%s', (_what, typed, libraryTags, isRefused) => {
  const labels = { ...DEFAULT_TRIAGE_LABELS, hold: 'Later' }
  expect(tagRefusal(typed, libraryTags, labels) !== null).toBe(isRefused)
})
