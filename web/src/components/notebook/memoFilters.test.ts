/*
 * Checks how the list chooses its rows, on memos made from bare dates: the years and months on
 * offer, the year it opens on, the filters that give way to a wanted row, and when hidden rows are
 * offered. The present year is passed in or fixed in the cases, so the results don't depend on the
 * day of the run.
 */
import { expect, test } from 'vitest'
import { recording } from '../../testing/recordings.ts'
import {
  filterMemos,
  filterToShow,
  firstYearShown,
  monthsFor,
  type NotebookFilter,
  openingYearOf,
  rowsElsewhere,
  yearsOf,
} from './memoFilters.ts'
import { recordingsToMemos } from './memos.ts'

/**
 * Noon without a zone is local time, so a memo stays on its day wherever the test runs. The day is
 * the id too, so memos of one day share it.
 */
const memosOf = (...days: string[]) =>
  recordingsToMemos(days.map((day) => recording(day, { recordedAt: `${day}T12:00:00` })))

test('years and months hold what there is, in their order', () => {
  const memos = memosOf('2024-03-01', '2026-11-20', '2026-03-05', '2026-03-06')
  expect(yearsOf(memos)).toEqual(['2026', '2024'])
  expect(monthsFor(memos, '2024')).toEqual([{ key: '03', label: 'Mar', full: 'March', count: 1 }])
  expect(monthsFor(memos, 'all').map(({ key, count }) => [key, count])).toEqual([
    ['03', 3],
    ['11', 1],
  ])
})

test.each<[string, string[], string | undefined]>([
  ['on the newest year', ['2026', '2024'], '2026'],
  ['not on a year to come', ['2031', '2028', '2026', '2024'], '2026'],
  ['on the newest where all are to come', ['2031', '2028'], '2031'],
  ['on none without recordings', [], undefined],
])('the list opens %s', (_what, years, expected) => {
  // For this year of 2027, both 2031 and 2028 are still to come.
  expect(openingYearOf(years, 2027)).toBe(expected)
})

test.each<[string, string[], string]>([
  ['the newest year', ['2027-01-02', '2026-11-20'], '2027'],
  ['all where only older ones have something waiting', ['2026-11-20', '2024-03-01'], 'all'],
  ['the newest year where nothing waits at all', [], '2027'],
])('the list opens on %s', (_what, waiting, expected) => {
  // Its tag keeps it out of the backlog, so 2027 exists as a year without having anything that
  // waits.
  const [keeper] = recordingsToMemos([
    recording('K', { recordedAt: '2027-01-02T12:00:00', tags: ['Keepers'] }),
  ])
  expect(keeper && firstYearShown([keeper, ...memosOf(...waiting)], 'backlog', '2027')).toBe(expected)
})

const LAST_MARCH = { bucket: 'backlog', year: '2025', month: '03', search: 'x' } as const

test.each<[string, NotebookFilter, Partial<NotebookFilter>]>([
  ['a row that shows already', { ...LAST_MARCH, year: '2026', month: 'all' }, {}],
  ['another year and month', LAST_MARCH, { year: '2026', month: '07' }],
  ['another chip', { ...LAST_MARCH, bucket: 'keep', year: 'all', month: '07' }, { bucket: 'backlog' }],
])('filters give way to show %s', (_what, filter, change) => {
  const [memo] = memosOf('2026-07-01')
  // The change names only the filters that hide this memo of July 2026; the search stays out of it
  // in all three cases.
  expect(memo && filterToShow(memo, filter)).toEqual(change)
})

const BACKLOG = { bucket: 'backlog', year: '2027', month: 'all', search: '' } as const
const backlogOf = (count: number) => ({ bucket: 'backlog', count }) as const

test.each<[string, number, Partial<NotebookFilter>, ReturnType<typeof rowsElsewhere>]>([
  ['the first rows of a new year', 29, {}, backlogOf(2)],
  ['a year that fills a page', 30, {}, null],
  ['a month, which somebody chose', 1, { month: '01' }, null],
  ['an older year', 1, { year: '2026' }, null],
  ['a chip that has no older rows', 1, { bucket: 'maybe' }, null],
  ['a search that finds nothing in an older year', 1, { year: '2025', search: 'night' }, backlogOf(3)],
  ['a search that finds nothing at all', 1, { search: 'harbour' }, null],
  ['a search under the wrong chip', 1, { bucket: 'trash', year: 'all', search: 'night' }, backlogOf(3)],
])('what the filters hide is offered where it is missed: %s', (_what, newRows, filter, expected) => {
  const days = Array.from({ length: newRows }, () => '2027-01-01')
  // Two older rows follow the new ones. An offer of 2 means just these; an offer of 3 counts the
  // single new row as well.
  const memos = memosOf(...days, '2026-07-01', '2026-07-02')
  const wanted = { ...BACKLOG, ...filter }
  expect(rowsElsewhere(memos, filterMemos(memos, wanted).length, wanted, '2027')).toEqual(expected)
})
