import { join } from 'node:path'
import { readJsonFile, replaceFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { isRecord } from '../shared/isRecord.ts'

export const LIBRARY_HORIZON_PATH = join(WORKBENCH_HOME, 'library-horizon.json')

/**
 * Notes when setup was finished. What was recorded before waits until the user has the library processed; only what came
 * later is taken up by itself.
 */
export function writeLibraryHorizon(at = new Date(), path = LIBRARY_HORIZON_PATH) {
  // Half a file would read as none, and set the Mac to work on everything there is.
  replaceFile(path, `${JSON.stringify({ at: at.toISOString() })}\n`)
}

/** In milliseconds; null for a profile that has none. */
export function readLibraryHorizon(path = LIBRARY_HORIZON_PATH) {
  const file = readJsonFile(path)
  const at = isRecord(file) && typeof file.at === 'string' ? Date.parse(file.at) : Number.NaN
  return Number.isNaN(at) ? null : at
}

/** For a profile that was set up before there were horizons, or whose file is damaged. */
export function ensureLibraryHorizon(at = new Date(), path = LIBRARY_HORIZON_PATH) {
  if (readLibraryHorizon(path) === null) writeLibraryHorizon(at, path)
}
