import type { FileFacts } from './fileFacts.ts'

const YEAR = '(?<year>199\\d|20\\d\\d)'
const MONTH = '(?<month>0[1-9]|1[0-2])'
const DAY = '(?<day>0[1-9]|[12]\\d|3[01])'
const YEAR_FIRST = new RegExp(`(?<!\\d)${YEAR}[-_.]?${MONTH}[-_.]?${DAY}(?!\\d)`)
const MONTH_FIRST = new RegExp(`(?<!\\d)${MONTH}[-_.]${DAY}[-_.]${YEAR}(?!\\d)`)

/** The day that a file name carries, at noon: times in names are mostly local and don't say so. */
export function dateFromFileName(name: string) {
  const { year, month, day } = (YEAR_FIRST.exec(name) ?? MONTH_FIRST.exec(name))?.groups ?? {}
  if (year === undefined) return null
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day), 12))
  // 31 April would become 1 May.
  return date.getUTCDate() === Number(day) ? date.toISOString() : null
}

/** The name comes first: it was written at the time, while an export may reset the date inside the file. */
export const bestRecordedAt = (name: string, { createdAt }: Pick<FileFacts, 'createdAt'>) =>
  dateFromFileName(name) ?? createdAt
