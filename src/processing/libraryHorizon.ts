import { join } from 'node:path'
import { builtAt } from '../app/buildInfo.ts'
import { logger } from '../diagnostics/logger.ts'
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

/**
 * Setup may have been finished while the clock was ahead, and nothing new would be taken up until that day comes. A clock
 * that is behind mustn't change it: it would turn the whole library into something new.
 */
export function correctLibraryHorizon(now = new Date(), path = LIBRARY_HORIZON_PATH) {
  const horizon = readLibraryHorizon(path)
  if (horizon === null || horizon <= now.getTime() || now.getTime() < builtAt()) return
  writeLibraryHorizon(now, path)
  logger.warn('watch.horizon_corrected', { from: new Date(horizon).toISOString(), to: now.toISOString() })
}
