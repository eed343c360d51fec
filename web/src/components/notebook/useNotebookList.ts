import { useEffect, useMemo, useState } from 'react'
import type { UiRecording } from '../../data/types.ts'
import { useLibrary } from '../../state/library.tsx'
import {
  bucketCounts,
  filterMemos,
  firstYearShown,
  type NotebookFilter,
  openingYearOf,
  rowsElsewhere,
  yearsOf,
} from './memoFilters.ts'
import { recordingsToMemos } from './memos.ts'
import { useLinkedNoteTexts } from './useLinkedNoteTexts.ts'
import { useWarmSearch } from './useWarmSearch.ts'

export interface ListChoice extends NotebookFilter {
  /** The user's year or month stays. Otherwise the list shows all years once a newer one begins. */
  isDatePicked: boolean
}

/** Outlives the screen, which gives way to the loading line whenever the library is read anew. The first rows give it a year. */
let lastChoice: ListChoice = { bucket: 'backlog', year: '', month: 'all', search: '', isDatePicked: false }

const timeZoneNow = () => new Intl.DateTimeFormat().resolvedOptions().timeZone

/** Somebody who travels may keep the window open, and nothing tells it: so it looks whenever the server is heard. */
function useTimeZone() {
  const { onReceived } = useLibrary()
  const [timeZone, setTimeZone] = useState(timeZoneNow)
  useEffect(() => onReceived(() => setTimeZone(timeZoneNow())), [onReceived])
  return timeZone
}

/** The notebook's rows, those that pass the filters, and the filters. */
export function useNotebookList(recordings: readonly UiRecording[]) {
  const [choice, setChoice] = useState(lastChoice)
  useEffect(() => {
    lastChoice = choice
  }, [choice])

  const timeZone = useTimeZone()
  const memos = useMemo(() => recordingsToMemos(recordings, timeZone), [recordings, timeZone])
  useWarmSearch(memos)

  const years = useMemo(() => yearsOf(memos), [memos])
  const openingYear = openingYearOf(years)
  if (openingYear && choice.year !== 'all' && choice.year !== openingYear) {
    if (!years.includes(choice.year)) {
      const year = firstYearShown(memos, choice.bucket, openingYear)
      setChoice({ ...choice, year, month: 'all', isDatePicked: false })
    } else if (!choice.isDatePicked) {
      // A new year has begun. Its first memo shows above those of the old one.
      setChoice({ ...choice, year: 'all' })
    }
  }
  const { bucket, month, search } = choice
  const year = openingYear ? choice.year : 'all'
  const noteTexts = useLinkedNoteTexts(search.trim() !== '')
  const shown = useMemo(
    () => filterMemos(memos, { bucket, year, month, search }, noteTexts),
    [memos, bucket, year, month, search, noteTexts],
  )
  const counts = useMemo(
    () => bucketCounts(memos, { year, month, search }, noteTexts),
    [memos, year, month, search, noteTexts],
  )
  const elsewhere = useMemo(
    () => rowsElsewhere(memos, shown.length, { bucket, year, month, search }, openingYear, noteTexts),
    [memos, shown, bucket, year, month, search, openingYear, noteTexts],
  )

  return {
    memos,
    years,
    year,
    shown,
    counts,
    elsewhere,
    choice,
    choose: (change: Partial<NotebookFilter>) =>
      setChoice((before) => ({
        ...before,
        ...change,
        isDatePicked: before.isDatePicked || 'year' in change || 'month' in change,
      })),
  }
}
