import { isRecord } from '#shared/isRecord.ts'

/** Whether two plain values say the same. */
export function sameValue(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (Array.isArray(a) && Array.isArray(b)) {
    return a.length === b.length && a.every((value, at) => sameValue(value, b[at]))
  }
  if (!isRecord(a) || !isRecord(b)) return false
  const keys = Object.keys(a)
  return keys.length === Object.keys(b).length && keys.every((key) => key in b && sameValue(a[key], b[key]))
}

/**
 * The object with these fields, or the very same object where they say nothing new. Lists are drawn again, and the
 * search reads a recording's words again, for every object that isn't the one they know.
 */
export function withChanges<T extends object>(current: T, changes: Partial<T>): T {
  const keys = Object.keys(changes) as (keyof T)[]
  const news = keys.filter((key) => !sameValue(current[key], changes[key]))
  return news.length ? { ...current, ...Object.fromEntries(news.map((key) => [key, changes[key]])) } : current
}
