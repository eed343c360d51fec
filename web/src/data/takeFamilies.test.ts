/*
 * Follows one family, A and its takes, through the list, the row titles, the note titles and the
 * panel, with B as a recording that has no takes. Lists are compared by their ids, so a failure
 * shows the order and not whole recordings. The functions under test return new lists, which lets
 * all tests share the same few recordings.
 */
import { expect, test } from 'vitest'
import { recording, take } from '../testing/recordings.ts'
import {
  familyMarks,
  familyPanelRows,
  familyRowTitle,
  familyRowTitleParts,
  familyTranscriptTabs,
  foldTakesIntoOriginals,
  listRowId,
  newTakeCounts,
  noteTitleFor,
  orderTakeFamilies,
} from './takeFamilies.ts'
import type { UiRecording } from './types.ts'

const A = recording('A', { title: 'Night drive' })
const B = recording('B', { title: 'Harbour' })
const take2 = take(2)
const take3 = take(3)
const note = (takeNumber: number) => `Extended note ${takeNumber}`

const ids = (recordings: readonly UiRecording[]) => recordings.map(({ id }) => id)

// Each row gives the list shown, the pool and the list expected. In the first, take2 turns into A
// at the top, and A itself and take3 then fall on a row that is already there.
test.each([
  ['brings the original in for its take, once', [take2, B, A, take3], [A, B, take2, take3], [A, B]],
  ['leaves a take whose original is out of sight', [take2, B], [B, take2], [take2, B]],
  ['leaves a list without takes as it is', [B, A], [A, B], [B, A]],
])('folding %s', (_what, shown, pool, folded) => {
  expect(ids(foldTakesIntoOriginals(shown, pool))).toEqual(ids(folded))
})

// Take 3 is sorted first in both rows, but doesn't decide the place: the family waits for A, or
// without A for take 2, its lowest number.
test.each([
  ['where its original is', [take3, B, A, take2], [B, A, take2, take3]],
  ['where its lowest take is, without the original', [take3, B, take2], [B, take2, take3]],
])('a family stands %s', (_what, sorted, ordered) => {
  expect(ids(orderTakeFamilies(sorted))).toEqual(ids(ordered))
})

test('each row knows its place among its family', () => {
  // Marks come from the neighbours alone, so without the original the first take is the head.
  expect(familyMarks([B, take2, take3])).toEqual([null, 'head', 'last'])
  expect(familyMarks([A, take2, take3, B])).toEqual(['head', 'member', 'last', null])
})

test('a take without a row of its own is found at its original', () => {
  expect(listRowId(take2, new Set(['A', 'B']))).toBe('A')
  expect(listRowId(take2, new Set(['A', take2.id]))).toBe(take2.id)
  // With neither the take nor its original listed, the take's own id comes back.
  expect(listRowId(take2, new Set(['B']))).toBe(take2.id)
})

// An ending is cut only if it has the take's own number. "Take 4" on take 3 therefore stays in the
// name, and the right number is added after it.
test.each([
  ['Night drive — Take 3', 'Night drive', ' — Take 3'],
  ['Night drive, Take 3', 'Night drive', ' — Take 3'],
  ['Take 3', '', 'Take 3'],
  ['Night drive — Take 4', 'Night drive — Take 4', ' — Take 3'],
])('under its original "%s" keeps its number in sight', (title, main, suffix) => {
  expect(familyRowTitleParts(take(3, 'A', { title }), 'member')).toEqual({ main, suffix })
})

test('a take on its own says whose it is, and one that the user named only its name', () => {
  const origin = { familyId: 'A', takeNumber: 3, familyPresent: false }
  const nameless = take(3, 'A', { takeOf: { ...origin, familyTitle: null, familyNamed: true } })
  const renamed = take(3, 'A', {
    title: 'Final mix',
    takeOf: { ...origin, familyTitle: 'Night drive', familyNamed: false },
  })
  expect(familyRowTitle(take3, null)).toBe('Take 3 of Night drive')
  expect(familyRowTitle(nameless, 'head')).toBe('Take 3 of a take')
  // A name the user gave is shown whole, even in a row under the original.
  expect(familyRowTitle(renamed, 'member')).toBe('Final mix')
  expect(noteTitleFor(renamed, note)).toBeNull()
})

test('a note is titled only where the edition says it otherwise', () => {
  const old = take(2, 'A', { title: 'Night drive, Take 2' })
  // The old comma ending is recognised and replaced with the edition's word. In the next case the
  // new title equals the saved one, so there is nothing to say otherwise.
  expect(noteTitleFor(old, note)).toBe('Night drive — Extended note 2')
  expect(noteTitleFor(take(2, 'A', { title: 'Take 2' }), (takeNumber) => `Take ${takeNumber}`)).toBeNull()
})

const archived = { trashed: true }

test('the panel lists the family in order, and of the archived only the open one', () => {
  const final = take(5, 'A', {
    title: 'Final mix',
    takeOf: { familyId: 'A', familyTitle: null, takeNumber: 5, familyPresent: true, familyNamed: false },
  })
  const library = [final, take(4, 'A', archived), take3, B, A]
  // Take 4 is archived and not open, so it is left out. "Final mix" keeps its own name as the
  // label, while the tabs below go by number alone and call it Take 5.
  expect(familyPanelRows(library, take3.id, note)).toEqual([
    { id: 'A', label: 'Original', isCurrent: false, isOriginal: true },
    { id: take3.id, label: 'Extended note 3', isCurrent: true, isOriginal: false },
    { id: final.id, label: 'Final mix', isCurrent: false, isOriginal: false },
  ])
  expect(familyTranscriptTabs(library, 'A').map(({ label }) => label)).toEqual(['Take 1', 'Take 3', 'Take 5'])
  // Takes 3, 4 and 5 belong to A, and the archived one isn't counted.
  expect(newTakeCounts(library)).toEqual(new Map([['A', 2]]))

  const lastTake = take(2, 'A', archived)
  // An original whose only take is archived has no family to show, so the panel is empty and
  // doesn't list the original alone.
  expect(familyPanelRows([A, lastTake], 'A')).toEqual([])
  expect(familyPanelRows([A, lastTake], lastTake.id).map(({ id }) => id)).toEqual(['A', lastTake.id])
  // An archived original is left out as well; the take stays because it is the open one.
  expect(familyPanelRows([{ ...A, ...archived }, lastTake], lastTake.id)).toHaveLength(1)
})
