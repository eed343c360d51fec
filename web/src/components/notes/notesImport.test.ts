/*
 * Checks the words and groupings that an import from Notes shows, without a server or any
 * rendering. Small factories build candidates and changed tracks with just the properties a case
 * turns on, and the expected texts are written out whole. A change of wording in the functions
 * under test therefore has to be made here too.
 */
import { expect, test } from 'vitest'
import type { ImportCandidate } from '#shared/notesImport.ts'
import { candidateGroups, keptWords, undoQuestion, undoWarning } from './notesImport.ts'

/**
 * `known` is spread last, so a case overrides any default. The defaults alone give a ticked
 * candidate of the first group.
 */
const candidate = (at: number, known: Partial<ImportCandidate>): ImportCandidate => ({
  noteId: String(at),
  title: 'Harbour',
  firstLine: '',
  secondLine: '',
  folder: 'iCloud / Notes',
  modifiedAt: null,
  score: 0.5,
  verdict: 'lyrics',
  ticked: true,
  removedBefore: false,
  ...known,
})

test('the rows in sight are taken by the groups in their order', () => {
  // Indexes 0–89 are lyrics, 90–119 alternate between 'not' and 'maybe', and 120–129 were removed
  // before, whatever their verdict.
  const candidates = Array.from({ length: 130 }, (_, at) =>
    candidate(at, {
      ...(at >= 90 && { verdict: at % 2 ? 'maybe' : 'not' }),
      ...(at >= 120 && { removedBefore: true }),
    }),
  )
  const sizes = (shown: number, isAll = false) =>
    candidateGroups(candidates, shown, isAll).map(({ label, rows }) => [label, rows.length])
  // The first group uses up all 50, and groups left without rows are dropped rather than listed
  // empty.
  expect(sizes(50)).toEqual([[null, 50]])
  // 90 of the 100 go to the first group, which leaves 10 of the 30 unsure ones.
  expect(sizes(100)).toEqual([
    [null, 90],
    ['Not sure', 10],
  ])
  // 150 is more than the 130 there are, so every group is complete. `isAll` changes only the
  // second label.
  expect(sizes(150, true)).toEqual([
    [null, 90],
    ['Not sure, or not lyrics', 30],
    ['Removed before', 10],
  ])
})

test('an undo that took nothing back isn’t said to be one', () => {
  expect(keptWords({ removed: ['note:1'], kept: [] })).toBe('')
  // Throwing makes the undo count as failed, where an empty text would pass for success.
  expect(() => keptWords({ removed: [], kept: ['note:1'] })).toThrow('stays')
})

const track = (...changes: string[]) => ({ sourceId: 'note:1', noteId: '1', title: 'Harbour', changes })

test.each([
  ['nothing', [], ['Remove the 5 tracks this import made?', null, 'Remove 5'], null],
  [
    'one that was recorded on, and another,',
    [track('recorded on'), track('renamed')],
    ['2 of these 5 tracks have changed since the import.', 'Remove all 5', 'Keep these 2'],
    ['Remove 1 tracks with your changes?', 'Remove all 4', null],
  ],
  [
    'only one that was recorded on',
    [track('recorded on', 'renamed')],
    ['1 of these 5 tracks has changed since the import.', null, 'Keep these 1'],
    null,
  ],
])('an import of five of which %s has changed', (_what, changed, first, second) => {
  // Only the length matters: `String` gets undefined for each slot, so the ids are all alike. With
  // two changed, three are unchanged.
  const unchanged = Array.from({ length: 5 - changed.length }, String)
  const asked = (isSure: boolean) => {
    const { title, removeAll, removeUnchanged } = undoQuestion({ unchanged, changed }, isSure)
    return [title, removeAll, removeUnchanged]
  }
  expect(asked(false)).toEqual(first)
  // A null `second` marks cases where no second question can come up, since the first offers no
  // `removeAll`.
  if (second) expect(asked(true)).toEqual(second)
})

test.each([
  ['renamed', true],
  ['no longer in Notes', false],
  ['changed in Notes', false],
])('a track that is %s can be imported again: %s', (change, isThere) => {
  // The change that matters comes after 'rated', so a check of the first change alone would fail
  // here.
  const warning = undoWarning({ unchanged: ['note:2'], changed: [track('rated', change)] })
  expect(warning).toMatch(/^This can’t be undone\./)
  expect(warning.includes('import them again')).toBe(isThere)
})
