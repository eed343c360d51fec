import { MONTH_NAMES, shortMonth } from '#shared/dates.ts'
import type { Edition } from '#shared/edition.ts'
import { notebookBucketLabel } from '../../data/edition.ts'
import { recordingSearchText, searchWords } from './memoSearch.ts'
import type { Memo, MemoStatus } from './memos.ts'
import { LIST_PAGE_ROWS } from './pageLimit.ts'

export type BucketKey = 'backlog' | 'keep' | 'maybe' | 'text' | 'trash'

/** The chips over the list, in their order. */
const BUCKETS: readonly { key: BucketKey; label: string }[] = [
  { key: 'backlog', label: 'Backlog' },
  { key: 'keep', label: 'Keepers' },
  { key: 'maybe', label: 'Held' },
  { key: 'text', label: 'Text only' },
  { key: 'trash', label: 'Archive' },
]

export const bucketsFor = (edition: Edition | null) =>
  BUCKETS.map(({ key, label }) => ({ key, label: notebookBucketLabel(key, label, edition) }))

/** Text only gathers rows of every status but the Archive's, so it stands for none. */
const BUCKET_OF: Record<MemoStatus, BucketKey> = {
  unreviewed: 'backlog',
  keep: 'keep',
  maybe: 'maybe',
  trash: 'trash',
}

export const bucketOf = (status: MemoStatus) => BUCKET_OF[status]

const isTextOnly = ({ recording, status }: Memo) => recording.wordsOnly === true && status !== 'trash'

const isUnder = (memo: Memo, bucket: BucketKey) =>
  bucket === 'text' ? isTextOnly(memo) : bucketOf(memo.status) === bucket

export interface MemoScope {
  /** "all", or like "2026". */
  year: string
  /** "all", or from "01" to "12". */
  month: string
  search: string
}

export interface NotebookFilter extends MemoScope {
  bucket: BucketKey
}

const yearOf = ({ day }: Memo) => day.slice(0, 4)
const monthOf = ({ day }: Memo) => day.slice(5, 7)

/** A month without a year is that month of every year. */
export const dateMatches = (memo: Memo, year: string, month: string) =>
  (year === 'all' || yearOf(memo) === year) && (month === 'all' || monthOf(memo) === month)

/** What the notes linked to a recording say, folded for the search, by the recording's id. */
export type NoteTexts = ReadonlyMap<string, string>

const NO_TEXTS: NoteTexts = new Map()

/** Each word may stand in another take, or in a note about it. */
const searchMatches = ({ foundBy }: Memo, words: readonly string[], noteTexts: NoteTexts) =>
  words.every((word) =>
    foundBy.some(
      (recording) =>
        recordingSearchText(recording).includes(word) || noteTexts.get(recording.id)?.includes(word),
    ),
  )

function inScope({ year, month, search }: MemoScope, noteTexts: NoteTexts) {
  const words = searchWords(search)
  return (memo: Memo) => dateMatches(memo, year, month) && searchMatches(memo, words, noteTexts)
}

export function filterMemos(memos: readonly Memo[], filter: NotebookFilter, noteTexts = NO_TEXTS) {
  const matches = inScope(filter, noteTexts)
  return memos.filter((memo) => isUnder(memo, filter.bucket) && matches(memo))
}

export type BucketCounts = Readonly<Record<BucketKey, number>>

/** How many rows each chip would show. */
export function bucketCounts(memos: readonly Memo[], scope: MemoScope, noteTexts = NO_TEXTS) {
  const counts: Record<BucketKey, number> = { backlog: 0, keep: 0, maybe: 0, text: 0, trash: 0 }
  for (const memo of memos.filter(inScope(scope, noteTexts))) {
    counts[bucketOf(memo.status)] += 1
    if (isTextOnly(memo)) counts.text += 1
  }
  return counts
}

/**
 * Which chip has more rows at other dates, and how many. Asked only of a search that finds nothing here, which goes on to
 * the other chips too, and where the year that the list opens on has so few that a new one seems to have taken the library
 * away.
 */
export function rowsElsewhere(
  memos: readonly Memo[],
  shown: number,
  filter: NotebookFilter,
  openingYear: string | undefined,
  noteTexts = NO_TEXTS,
) {
  const { bucket, year, month, search } = filter
  const isLost = shown === 0 && search.trim() !== ''
  const isNewYear = shown < LIST_PAGE_ROWS && month === 'all' && year === openingYear
  if (!isLost && !isNewYear) return null
  const counts = bucketCounts(memos, { year: 'all', month: 'all', search }, noteTexts)
  const buckets = isLost ? [bucket, ...BUCKETS.map(({ key }) => key)] : [bucket]
  const found = buckets.find((key) => counts[key] > shown)
  return found ? { bucket: found, count: counts[found] - shown } : null
}

/** The least that has to change for a row to show. What is searched for stays. */
export function filterToShow(memo: Memo, { bucket, year, month }: NotebookFilter): Partial<NotebookFilter> {
  return {
    ...(!isUnder(memo, bucket) && { bucket: bucketOf(memo.status) }),
    ...(!dateMatches(memo, year, 'all') && { year: yearOf(memo) }),
    ...(!dateMatches(memo, 'all', month) && { month: monthOf(memo) }),
  }
}

/** The newest first. */
export const yearsOf = (memos: readonly Memo[]) =>
  [...new Set(memos.map(yearOf))].toSorted((a, b) => Number(b) - Number(a))

/** The newest of these years, as `yearsOf` has them, but none that a clock set wrong gave to a recording, if there is another. */
export const openingYearOf = (years: readonly string[], thisYear = new Date().getFullYear()) =>
  years.find((year) => Number(year) <= thisYear) ?? years[0]

/** The year that the list shows at first: this one, or all where only others have something under the chip. */
export function firstYearShown(memos: readonly Memo[], bucket: BucketKey, openingYear: string) {
  const rows = memos.filter((memo) => isUnder(memo, bucket))
  return rows.length === 0 || rows.some((memo) => yearOf(memo) === openingYear) ? openingYear : 'all'
}

/** The months of a year that have recordings, whatever the chip and the search. */
export function monthsFor(memos: readonly Memo[], year: string) {
  const counts = new Map<string, number>()
  for (const memo of memos) {
    if (dateMatches(memo, year, 'all')) counts.set(monthOf(memo), (counts.get(monthOf(memo)) ?? 0) + 1)
  }
  return MONTH_NAMES.flatMap((full, index) => {
    const key = String(index + 1).padStart(2, '0')
    const count = counts.get(key)
    return count ? [{ key, label: shortMonth(index), full, count }] : []
  })
}

export type MonthChip = ReturnType<typeof monthsFor>[number]
