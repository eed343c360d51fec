import { isRecord } from '../shared/isRecord.ts'

function parsed(text: unknown): unknown {
  if (typeof text !== 'string') return null
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** A column that should hold a JSON list; bad text reads as an empty one, so one bad row can't hide the library. */
export function jsonList(text: unknown): unknown[] {
  const value = parsed(text)
  return Array.isArray(value) ? value : []
}

export const jsonStrings = (text: unknown) => jsonList(text).filter((item) => typeof item === 'string')

export function jsonObject(text: unknown): Record<string, unknown> | null {
  const value = parsed(text)
  return isRecord(value) ? value : null
}
