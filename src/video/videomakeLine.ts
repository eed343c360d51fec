/*
 * Turns a line of JSON text into at most one typed event. Text that isn't JSON and JSON that isn't
 * an object both come out as null, so a caller can skip such a line without catching anything.
 */
import { finiteNumber } from '../shared/finiteNumber.ts'
import { isRecord } from '../shared/isRecord.ts'

type VideomakeEvent =
  | { kind: 'progress'; fraction: number }
  | { kind: 'duration'; seconds: number }
  | { kind: 'too-long'; seconds: number }
  | { kind: 'done' }

function parseJson(line: string): unknown {
  try {
    return JSON.parse(line)
  } catch {
    return null
  }
}

/** What a line of the tool's output tells; null for one that tells nothing. */
export function parseVideomakeLine(line: string): VideomakeEvent | null {
  const told = parseJson(line)
  if (!isRecord(told)) return null
  // The order of these checks decides when a line has several keys: `{"progress":-1,"done":true}`
  // is progress 0, not done.
  const fraction = finiteNumber(told.progress)
  if (fraction !== undefined) return { kind: 'progress', fraction: Math.min(1, Math.max(0, fraction)) }
  const duration = finiteNumber(told.duration)
  if (duration !== undefined) return { kind: 'duration', seconds: duration }
  const tooLong = finiteNumber(told.tooLong)
  if (tooLong !== undefined) return { kind: 'too-long', seconds: tooLong }
  return told.done === true ? { kind: 'done' } : null
}
