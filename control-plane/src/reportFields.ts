import { isRecord } from '../../src/shared/isRecord.ts'

const UUID = /^[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}$/i
const DAY = /^\d{4}-\d{2}-\d{2}$/

const matches = (value: unknown, form: RegExp): value is string =>
  typeof value === 'string' && form.test(value)

export const isValidInstallId = (value: unknown): value is string => matches(value, UUID)

/** Tests the form alone: some stored days are none of the calendar. */
export const isReportDay = (value: unknown): value is string => matches(value, DAY)

/** Also for times, whose form nobody tests. */
export const isTextUpTo = (value: unknown, length: number): value is string =>
  typeof value === 'string' && value.length <= length

export const isWholeUpTo = (value: unknown, most: number): value is number =>
  Number.isInteger(value) && Number(value) >= 0 && Number(value) <= most

export const isNonNegInt = (value: unknown): value is number => isWholeUpTo(value, Number.MAX_VALUE)

export const parseShortString = (value: unknown, pattern: RegExp) => (matches(value, pattern) ? value : null)

/** The first field, as sent, that a report has no place for. */
export const unexpectedField = (raw: object, known: readonly string[]) =>
  Object.keys(raw).find((key) => !known.includes(key))

/** On what comes from the makers' own Macs. Only the control plane sets it: a report that brings it is refused. */
export interface Marked {
  internal?: true
}

/** What is stored is held to the check of today, without the mark, which no check lets pass. */
export function parseMarked<T extends object>(
  raw: unknown,
  check: (raw: unknown) => T | null,
): (T & Marked) | null {
  if (!isRecord(raw)) return null
  const { internal, ...rest } = raw
  const record = check(rest)
  return record && { ...record, ...(internal === true && { internal: true }) }
}
