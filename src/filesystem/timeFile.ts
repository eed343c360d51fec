import { isRecord } from '../shared/isRecord.ts'
import { readJsonFile, replaceFile } from './jsonFile.ts'

/** Notes when something happened, in a file of its own. */
export const writeTimeFile = (path: string, at: Date) =>
  replaceFile(path, `${JSON.stringify({ at: at.toISOString() })}\n`)

/** In milliseconds; null when nothing readable is noted. */
export function readTimeFile(path: string) {
  const file = readJsonFile(path)
  const at = isRecord(file) && typeof file.at === 'string' ? Date.parse(file.at) : Number.NaN
  return Number.isNaN(at) ? null : at
}
