/*
 * Turns made-up recordings into rows with recordingsToMemos and checks the rows, then what
 * filterMemos and bucketCounts make of them. Live takes join their family's row before a search
 * runs, so a hit names a row and not the take that holds the word. Rows are remembered between
 * calls, by recording object.
 */
import { expect, test } from 'vitest'
import type { UiRecording } from '../../data/types.ts'
import { recording, take } from '../../testing/recordings.ts'
import { type BucketKey, bucketCounts, filterMemos } from './memoFilters.ts'
import { recordingsToMemos } from './memos.ts'

const words = (text: string): Partial<UiRecording> => ({ transcript: [{ t: 0, text }] })

const ALL = { year: 'all', month: 'all' }
/**
 * Ids come chip by chip, backlog, keep, then trash, not by date across them. Held rows aren't
 * asked for and would be missing.
 */
const found = (recordings: readonly UiRecording[], search: string) => {
  const memos = recordingsToMemos(recordings)
  const under = (bucket: BucketKey) => filterMemos(memos, { ...ALL, search, bucket })
  return [...under('backlog'), ...under('keep'), ...under('trash')].map(({ id }) => id)
}

const rows = (recordings: readonly UiRecording[]) =>
  recordingsToMemos(recordings).map(({ id, status, takeCount }) => [id, status, takeCount])

test('takes stand behind the row of their first track, which is found by their words', () => {
  const family = [
    recording('A', { tags: ['Keepers'], ...words('harbour') }),
    take(2, 'A', words('lantern')),
    take(3, 'A', { trashed: true, ...words('gravel') }),
  ]
  // The live take adds 1 to the count of A; the archived one isn't counted and gets a row of its
  // own.
  expect(rows(family)).toEqual([
    ['A', 'keep', 1],
    ['take:A3', 'trash', 0],
  ])
  expect(
    found(
      family.map((each) => ({ ...each, tags: [] })),
      'lantern',
    ),
  ).toEqual(['A'])
  expect(found(family, 'gravel')).toEqual(['take:A3'])
})

test('where the first track is gone, the lowest live take speaks for the family', () => {
  const orphans = [
    take(2, 'gone', { trashed: true, ...words('gravel') }),
    take(3, 'gone', words('harbour')),
    take(5, 'gone', words('lantern')),
  ]
  // The count of 2 includes take 3 itself. Take 5 keeps a row too, since no listed first track
  // stands for it.
  expect(rows(orphans)).toEqual([
    ['take:gone2', 'trash', 0],
    ['take:gone3', 'unreviewed', 2],
    ['take:gone5', 'unreviewed', 0],
  ])
  expect(found(orphans, 'lantern')).toEqual(['take:gone3', 'take:gone5'])
  expect(found(orphans, 'harbour lantern')).toEqual(['take:gone3', 'take:gone5'])
})

test('an archived recording is nowhere else, whatever its tags', () => {
  const archived = recordingsToMemos([recording('A', { tags: ['Keepers'], trashed: true, wordsOnly: true })])
  // Keepers is asked before Hold, so both tags together mean keep.
  const kept = recordingsToMemos([recording('B', { tags: ['keepers', 'Hold'], wordsOnly: true })])
  const none = { backlog: 0, keep: 0, maybe: 0, text: 0, trash: 0 }
  expect(bucketCounts(archived, { ...ALL, search: '' })).toEqual({ ...none, trash: 1 })
  expect(bucketCounts(kept, { ...ALL, search: '' })).toEqual({ ...none, keep: 1, text: 1 })
})

// Blanks alone leave no word that could fail, so the row matches. "lyric idea" stands in no title
// here: the sung tag brings it in.
test.each([
  ['cafe', 'CAFÉ at noon', true],
  ["don't", 'I don’t know', true],
  ['noon  at', 'CAFÉ at noon', true],
  ['noon night', 'CAFÉ at noon', false],
  ['   ', 'anything', true],
  ['lyric idea', 'sung words', true],
  ['keepers', 'a kept one', false],
])('a search for "%s" in "%s": %s', (search, title, finds) => {
  const memos = recording('A', { title, originalTitle: null, tags: ['sung', 'Hold'] })
  const shown = filterMemos(recordingsToMemos([memos]), { ...ALL, bucket: 'maybe', search })
  expect(shown).toHaveLength(finds ? 1 : 0)
})

test('a change of one recording leaves the rows of all others the same objects', () => {
  const first = recording('A')
  const family = [recording('B'), take(2, 'B')]
  const [before, after] = [first, { ...first, title: 'Renamed' }].map((changed) =>
    recordingsToMemos([changed, ...family]),
  )
  expect(after?.[0]).not.toBe(before?.[0])
  // The foundBy array is built anew on each call, but its members are compared one by one, so the
  // row is reused.
  expect(after?.[1]).toBe(before?.[1])
})

test('the newest comes first', () => {
  const memos = recordingsToMemos([
    recording('old', { recordedAt: '2025-02-01T10:00:00.000Z' }),
    recording('new', { recordedAt: '2026-02-01T10:00:00.000Z' }),
  ])
  expect(memos.map(({ id }) => id)).toEqual(['new', 'old'])
})
