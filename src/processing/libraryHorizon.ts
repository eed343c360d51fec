import { join } from 'node:path'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { readTimeFile, writeTimeFile } from '../filesystem/timeFile.ts'

export const LIBRARY_HORIZON_PATH = join(WORKBENCH_HOME, 'library-horizon.json')

/**
 * Notes when setup was finished. What was recorded before waits until the user has the library processed; only what came
 * later is taken up by itself.
 */
export const writeLibraryHorizon = (at = new Date(), path = LIBRARY_HORIZON_PATH) => writeTimeFile(path, at)

/** In milliseconds; null for a profile that has none. */
export const readLibraryHorizon = (path = LIBRARY_HORIZON_PATH) => readTimeFile(path)

/** For a profile that was set up before there were horizons, or whose file is damaged. */
export function ensureLibraryHorizon(at = new Date(), path = LIBRARY_HORIZON_PATH) {
  if (readLibraryHorizon(path) === null) writeLibraryHorizon(at, path)
}
