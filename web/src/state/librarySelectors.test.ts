/*
 * Checks which recordings are listed and in what order, comparing ids alone. A small set of songs
 * runs through the sorts and filters in one table; the tests after it cover song groups, ties,
 * unreadable dates, takes and changed words.
 */
import { expect, test } from 'vitest'
import type { UiRecording } from '../data/types.ts'
import { library } from '../testing/library.ts'
import { recording, take } from '../testing/recordings.ts'
import { getVisibleRecordings } from './librarySelectors.ts'
import type { LibraryState } from './libraryState.ts'

const shown = (recordings: readonly UiRecording[], known: Partial<LibraryState>) =>
  getVisibleRecordings(library(recordings, known)).map(({ id }) => id)

/** Local times, since days are those of whoever looks. */
const on = (day: number, hour = 12) => ({ recordedAt: new Date(2026, 2, day, hour).toISOString() })

/**
 * Mixed capitals in the titles tell alphabetical order from plain character order, which would put
 * Zebra before apple. Zebra is a keeper and cherry is on hold, both in unusual case, and the last
 * one is archived.
 */
const songs = [
  recording('apple', {
    ...on(1),
    title: 'apple',
    category: 'Lyric',
    reviewed: true,
    processingState: 'ready',
  }),
  recording('Banana', {
    ...on(3, 9),
    title: 'Banana',
    tags: ['Demo'],
    reviewed: true,
    processingState: 'failed',
  }),
  recording('cherry', {
    ...on(3, 15),
    title: 'cherry',
    tags: ['hold'],
    durationSeconds: 90,
    trimEndSeconds: 5,
  }),
  recording('Zebra', { ...on(2), title: 'Zebra', tags: ['KEEPERS'], contentStyle: 'Sung', reviewed: true }),
  recording('old', { ...on(4), title: 'old', tags: ['Demo'], trashed: true }),
]

// Zebra leads and cherry closes the orders that put keepers first, even when titles run backwards:
// the hold tier comes after the untagged ones. By status Banana, failed, precedes apple, ready.
// The tag filter minds case, so demo finds nothing. A group that doesn't exist filters nothing
// out, and `apple lyr` matches across title and category.
test.each<[Partial<LibraryState>, string]>([
  [{ sort: 'newest' }, 'cherry Banana Zebra apple'],
  [{ sort: 'oldest' }, 'apple Zebra Banana cherry'],
  [{ sort: 'title' }, 'Zebra apple Banana cherry'],
  [{ sort: 'title_desc' }, 'Zebra Banana apple cherry'],
  [{ sort: 'duration' }, 'Zebra apple Banana cherry'],
  [{ sort: 'status' }, 'Zebra Banana apple cherry'],
  [{ sort: 'status_desc' }, 'Zebra apple Banana cherry'],

  [{ sidebarFilter: 'trash' }, 'old'],
  [{ sidebarFilter: 'unreviewed' }, 'cherry'],
  [{ sidebarFilter: 'lyrics' }, 'apple'],
  [{ tagFilter: 'Demo' }, 'Banana'],
  [{ tagFilter: 'demo' }, ''],
  [{ triageFilter: 'keepers' }, 'Zebra'],
  [{ triageFilter: 'backlog' }, 'Banana apple'],
  [{ contentStyleFilter: 'Sung' }, 'Zebra'],
  [{ groupFilter: 'gone' }, 'cherry Banana Zebra apple'],
  [{ dateFilter: { year: 2026, month: null } }, 'cherry Banana Zebra apple'],
  [{ dateFilter: { year: 2026, month: 4 } }, ''],
  [{ search: ' BANANA ' }, 'Banana'],
  [{ search: 'apple lyr' }, 'apple'],
])('%o shows %s', (state, ids) => {
  expect(shown(songs, state).join(' ')).toBe(ids)
})

// Being a member isn't enough: the archived one stays hidden outside the Archive.
test('a song group shows its members', () => {
  const members = ['apple', 'old'].map((sourceId) => ({
    sourceId,
    similarity: null,
    addedBy: 'user' as const,
  }))
  const group = {
    id: 'G',
    name: 'Fruit',
    status: 'confirmed' as const,
    createdAt: '',
    updatedAt: '',
    members,
  }
  expect(shown(songs, { songGroups: [group], groupFilter: 'G' })).toEqual(['apple'])
})

// Sorting by status looks at the day but not the hour, so these two tie and the stable sort leaves
// them as they were. Sorting by newest goes on to the time, which puts 15:00 before 9:00.
test('of one day and status, the order is the library’s', () => {
  const sameDay = [recording('A', on(3, 9)), recording('B', on(3, 15))]
  expect(shown(sameDay, { sort: 'status' })).toEqual(['A', 'B'])
  expect(shown(sameDay, { sort: 'newest' })).toEqual(['B', 'A'])
})

test('a recording without a readable date is listed, last, until a date is asked for', () => {
  const undated = [recording('A', { recordedAt: 'some day' }), recording('B', on(1))]
  expect(shown(undated, {})).toEqual(['B', 'A'])
  // Even a filter for a whole year or month can't place a date that doesn't parse, so the
  // recording drops out.
  expect(shown(undated, { dateFilter: { year: 2026, month: 3 } })).toEqual(['B'])
})

test('a take found by its words shows its original, and in the Archive itself', () => {
  const words = { transcript: [{ t: 0, text: 'Moonlight' }] }
  const family = [recording('A'), take(2, 'A', words)]
  // The original doesn't contain the word itself; it is listed because its take does.
  expect(shown(family, { search: 'moonlight' })).toEqual(['A'])
  const archived = family.map((one) => ({ ...one, trashed: true }))
  // The same search over archived copies must not swap the take for its original.
  expect(shown(archived, { search: 'moonlight', sidebarFilter: 'trash' })).toEqual(['take:A2'])
})

test('new words are found at once', () => {
  const before = recording('A')
  // This first search makes the text of the unchanged recording, so the next line would fail if
  // that text were reused for the edited copy.
  expect(shown([before], { search: 'river' })).toEqual([])
  expect(shown([{ ...before, note: 'By the river' }], { search: 'river' })).toEqual(['A'])
})
