import { expect, test } from 'vitest'
import { DEFAULT_TRIAGE_LABELS } from '../../data/triage.ts'
import { offeredTags, tagRefusal } from './tagOffers.ts'

const FULL = Array.from({ length: 15 }, (_, index) => `Tag ${index}`)

test.each([
  [
    'the library’s first, each once',
    ['Rain', 'verse'],
    [],
    'r',
    ['Rain', 'verse', 'Chorus', 'Bridge', 'Electric'],
  ],
  ['none that the recording has, whatever its case', ['Verse', 'Verse 2'], ['verse'], ' VE', ['Verse 2']],
  ['none that a full library would have to take', FULL, [], 'o', []],
])('the offers hold %s', (_what, libraryTags, own, typed, offers) => {
  expect(offeredTags(libraryTags, own, typed)).toEqual(offers)
})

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
