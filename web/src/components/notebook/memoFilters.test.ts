import { expect, test } from 'vitest'
import { recording } from '../../testing/recordings.ts'
import { filterToShow, monthsFor, type NotebookFilter, yearsOf } from './memoFilters.ts'
import { recordingsToMemos } from './memos.ts'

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

const LAST_MARCH = { bucket: 'backlog', year: '2025', month: '03', search: 'x' } as const

test.each<[string, NotebookFilter, Partial<NotebookFilter>]>([
  ['a row that shows already', { ...LAST_MARCH, year: '2026', month: 'all' }, {}],
  ['another year and month', LAST_MARCH, { year: '2026', month: '07' }],
  ['another chip', { ...LAST_MARCH, bucket: 'keep', year: 'all', month: '07' }, { bucket: 'backlog' }],
])('filters give way to show %s', (_what, filter, change) => {
  const [memo] = memosOf('2026-07-01')
  expect(memo && filterToShow(memo, filter)).toEqual(change)
})
