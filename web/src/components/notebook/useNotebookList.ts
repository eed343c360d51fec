import { useEffect, useMemo, useState } from 'react'
import type { UiRecording } from '../../data/types.ts'
import { bucketCounts, filterMemos, type NotebookFilter, yearsOf } from './memoFilters.ts'
import { recordingsToMemos } from './memos.ts'
import { useWarmSearch } from './useWarmSearch.ts'

/** What the user filters by. Without a year of their own it's the newest one. */
export type FilterChoice = Readonly<Omit<NotebookFilter, 'year'> & { year: string | null }>

/** Outlives the screen: it gives way to the loading line whenever the library is read anew. */
let lastChoice: FilterChoice = { bucket: 'backlog', year: null, month: 'all', search: '' }

/** The notebook's rows, those that pass the filters, and the filters. */
export function useNotebookList(recordings: readonly UiRecording[]) {
  const [choice, setChoice] = useState(lastChoice)
  useEffect(() => {
    lastChoice = choice
  }, [choice])

  const memos = useMemo(() => recordingsToMemos(recordings), [recordings])
  useWarmSearch(memos)

  const years = useMemo(() => yearsOf(memos), [memos])
  const year = choice.year ?? years[0] ?? 'all'
  const { bucket, month, search } = choice
  const shown = useMemo(
    () => filterMemos(memos, { bucket, year, month, search }),
    [memos, bucket, year, month, search],
  )
  const counts = useMemo(() => bucketCounts(memos, { year, month, search }), [memos, year, month, search])

  return {
    memos,
    years,
    year,
    shown,
    counts,
    choice,
    choose: (change: Partial<FilterChoice>) => setChoice((before) => ({ ...before, ...change })),
  }
}
