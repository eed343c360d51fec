/*
 * Shows a row of buttons for choosing a year and a month. It keeps no choice itself: the pressed
 * buttons follow from year and month, and a click only reports to onYear or onMonth, so the parent
 * must pass the new value back.
 */
import { NotebookButton } from '../controls/NotebookButton.tsx'
import type { MonthChip } from './memoFilters.ts'

interface CalendarRibbonProps {
  years: readonly string[]
  /**
   * When empty, the divider after the years is left out as well.
   */
  months: readonly MonthChip[]
  /** "all", or the year shown. */
  year: string
  /**
   * Compared with the key of a chip, not with its label.
   */
  month: string
  /** In quiet mode only its place is left, so that the track below doesn't move. */
  quiet: boolean
  /**
   * Also called with “all”, by the first button.
   */
  onYear: (year: string) => void
  onMonth: (month: string) => void
}

/** The years and months that have recordings. */
export function CalendarRibbon({ years, months, year, month, quiet, onYear, onMonth }: CalendarRibbonProps) {
  // Ends the month's tooltip: “March 2024 · 3 recordings” for one year, “March all years · 3
  // recordings” for all.
  const monthOf = year === 'all' ? 'all years' : year
  return (
    <nav aria-label="Dates" data-help="notebook-ribbon" className={quiet ? 'ribbon quiet' : 'ribbon'}>
      <NotebookButton
        aria-label="All dates"
        title="All dates"
        aria-pressed={year === 'all'}
        onClick={() => onYear('all')}
      >
        All
      </NotebookButton>
      <div className="ribbon-years">
        {years.map((each) => (
          <NotebookButton
            key={each}
            aria-label={each}
            title={`${each}: show every month`}
            aria-pressed={each === year}
            onClick={() => onYear(each)}
          >
            {each}
          </NotebookButton>
        ))}
      </div>
      {months.length > 0 && <span aria-hidden className="mx-2 h-4 w-px shrink-0 bg-line" />}
      {months.map(({ key, label, full, count }) => (
        <NotebookButton
          key={key}
          aria-label={label}
          title={`${full} ${monthOf} · ${count} recordings`}
          aria-pressed={key === month}
          onClick={() => onMonth(key)}
        >
          {label}
        </NotebookButton>
      ))}
    </nav>
  )
}
