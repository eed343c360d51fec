/*
 * Checks how the copies of a track's words are numbered and read back. `saveText` adds a copy on
 * each call here, while `keepText` may answer with the number of one that exists.
 */
import { expect, test } from 'vitest'
import { openTestIndex } from '../../test/testIndex.ts'
import { getSavedText, keepText, listSavedTexts, saveText } from './savedTexts.ts'

test('each track counts its own copies, and a damaged one still has its text', () => {
  const index = openTestIndex()
  const segments = [{ t: 1, text: 'one', chords: 'C' }]
  const numbers = [
    saveText(index, 'a', 'one', segments, '2026-05-01T10:00:00.000Z'),
    saveText(index, 'b', 'other', []),
    saveText(index, 'a', 'two', segments),
  ]
  expect(numbers).toEqual([1, 1, 2])
  // Hits just the second copy of `a`, since `b` has no copy 2. Its segments then read as an empty
  // list.
  index.exec("UPDATE saved_texts SET segments_json = '[{' WHERE n = 2")
  expect(listSavedTexts(index, 'a')).toMatchObject([
    { n: 1, text: 'one', segments, savedAt: '2026-05-01T10:00:00.000Z' },
    { n: 2, text: 'two', segments: [] },
  ])
  expect([getSavedText(index, 'a', 2)?.text, getSavedText(index, 'a', 3)]).toEqual(['two', null])
})

test('words are kept once, and again when only their chords changed', () => {
  const index = openTestIndex()
  const keep = (chords: string) =>
    keepText(index, { sourceId: 'a', text: 'one', segments: [{ t: 1, text: 'one', chords }] })
  // The last C becomes copy 3 although copy 1 is the same: only the latest copy counts as a
  // repeat.
  expect([keep('C'), keep('C'), keep('G'), keep('C')]).toEqual([1, 1, 2, 3])
})
