/*
 * Pins how tags are derived from heard sounds, merged into stored ones, carried through an edit
 * and read as a triage state. The tag lists are compared with toEqual, so their order counts as
 * well as their content. One test counts calls of a spied string method to keep the work of an
 * edit linear.
 */
import { expect, test, vi } from 'vitest'
import {
  deriveCategoryTags,
  isReservedTag,
  isStoredReservedTag,
  isStoredTriageTag,
  mergeCategoryTags,
  tagsAfterEdit,
  tagsToTriageState,
  userTagsOf,
} from './tags.ts'

const singing = (frameFraction: number, confidence: number) => ({
  label: 'Singing vocal',
  frameFraction,
  confidence,
})
const speaking = (frameFraction: number, confidence: number) => ({
  label: 'Spoken voice',
  frameFraction,
  confidence,
})
const guitar = { label: 'Guitar', confidence: 0.9 }

// In the humming row both sung labels share one entry that keeps the larger of each figure: frames
// 0.5 from the humming and certainty 0.9 from the singing. That ties with the speech on 0.5 and
// wins by 0.9 to 0.8.
test.each([
  [
    'the larger share of the time decides',
    [guitar, singing(0.4, 0.9), speaking(0.5, 0.1)],
    ['guitar', 'spoken'],
  ],
  ['then how sure it is', [guitar, singing(0.5, 0.6), speaking(0.5, 0.7)], ['guitar', 'spoken']],
  ['a full tie is sung', [guitar, speaking(0.5, 0.6), singing(0.5, 0.6)], ['guitar', 'sung']],
  ['no figures at all is a tie', [{ label: 'Spoken voice' }, { label: 'Singing vocal' }], ['sung']],
  [
    'humming counts as singing, by the larger of its figures',
    [singing(0.1, 0.9), speaking(0.5, 0.8), { label: 'Humming vocal', frameFraction: 0.5 }],
    ['sung'],
  ],
  ['one voice alone stays', [speaking(0, 0), { label: 'Drums' }, { label: 'Drums' }], ['spoken', 'drums']],
  ['unknown sounds give nothing', [{ label: 'constructor' }, { label: 'Rain' }], []],
])('category tags: %s', (_, components, tags) => {
  expect(deriveCategoryTags({ components })).toEqual(tags)
})

test('new category tags replace the old in any case and touch nothing else', () => {
  expect(mergeCategoryTags(['Keepers', 'Sung', 'chorus', 'TEXT'], ['guitar'])).toEqual([
    'Keepers',
    'chorus',
    'guitar',
  ])
})

// The lists are stored, known, edited and expected. In the last row Keepers was known but is no
// longer stored, so it goes; the edit brings no new triage tag, so the stored Hold stays, after
// the edit's own tags.
test.each([
  ['an edit of what is stored', ['demo'], ['demo'], ['demo', 'live'], ['demo', 'live']],
  [
    'added elsewhere',
    ['demo', 'Mined', 'waltz'],
    ['demo'],
    ['demo', 'live'],
    ['demo', 'live', 'Mined', 'waltz'],
  ],
  ['taken off elsewhere', [], ['demo'], ['demo', 'live'], ['live']],
  ['renamed here', ['demo', 'waltz'], ['demo'], ['Demo'], ['Demo', 'waltz']],
  ['a keeper elsewhere, held here', ['Keepers'], [], ['Hold'], ['Hold']],
  ['held elsewhere, only tagged here', ['Hold'], ['Keepers'], ['Keepers', 'live'], ['live', 'Hold']],
])('tags %s', (_, stored, known, edited, after) => {
  expect(tagsAfterEdit(stored, known, edited)).toEqual(after)
})

test('an edit of many tags looks at each a few times, not at each beside every other', () => {
  // Building three lookup sets lowercases 3000 tags and the filters about 4000 more, well below
  // the limit of 20000. Comparing every pair would take around a million.
  const tags = Array.from({ length: 1000 }, (_, n) => `tag ${n}`)
  const looks = vi.spyOn(String.prototype, 'toLowerCase')
  tagsAfterEdit(tags, tags, tags.toReversed())
  const { length } = looks.mock.calls
  // The spy sits on the shared prototype, so it comes off before expect runs.
  looks.mockRestore()
  expect(length).toBeLessThan(20 * tags.length)
})

test('the names the app keeps for itself', () => {
  // Each of these sets contains the one before it, so an answer never turns from true back to
  // false.
  const about = (tag: string) => [isStoredTriageTag(tag), isStoredReservedTag(tag), isReservedTag(tag)]
  expect(about('KEEPERS')).toEqual([true, true, true])
  expect(about('mined')).toEqual([false, true, true])
  expect(about('Text')).toEqual([false, true, true])
  expect(about('maybe')).toEqual([false, false, true])
  expect(about('Chorus')).toEqual([false, false, false])
  expect(userTagsOf(['Keepers', 'Mined', 'sung', 'demo'])).toEqual(['demo'])
})

test('a recording tagged both ways is a keeper', () => {
  expect(tagsToTriageState(['Hold', 'keepers'])).toBe('keep')
  expect(tagsToTriageState(['demo', 'hold'])).toBe('hold')
  // Maybe is not a stored name, so it gives no hold here.
  expect(tagsToTriageState(['Mined', 'Maybe'])).toBe('backlog')
})
