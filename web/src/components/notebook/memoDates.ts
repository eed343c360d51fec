import { timeOfDay as clockTime, shortMonth } from '#shared/dates.ts'
import { dateKeyFromIso } from '../../data/dateKey.ts'
import type { UiRecording } from '../../data/types.ts'

/** The local day it was recorded on, like "2026-01-05". */
export const dayOf = ({ recordedAt }: UiRecording) => dateKeyFromIso(recordedAt) || recordedAt.slice(0, 10)

/** Days are texts like "2026-01-05" and are printed from those: no time zone can move them. */
const partsOf = (day: string) => {
  const [year, month, date] = day.split('-').map(Number)
  return { year, month: shortMonth((month ?? 0) - 1), date }
}

/** "Jan 5"; what isn't a day stays as it is. */
export function shortDate(day: string) {
  const { month, date } = partsOf(day)
  return month && date ? `${month} ${date}` : day
}

/** "Jan 5, 2026" */
export function longDate(day: string) {
  const { year, month, date } = partsOf(day)
  return month && date ? `${month} ${date}, ${year}` : day
}

/** The date in a row. Where rows of all years are listed, one of another year than this says which. */
export const rowDate = (day: string, isEveryYear: boolean) =>
  isEveryYear && !day.startsWith(`${new Date().getFullYear()}-`) ? longDate(day) : shortDate(day)

/** "8:28 PM", or nothing for an unreadable time. */
export function timeOfDay(iso: string) {
  const time = new Date(iso)
  return Number.isNaN(time.getTime()) ? '' : clockTime(time)
}
