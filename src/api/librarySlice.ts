import { logger } from '../diagnostics/logger.ts'
import type { LibraryPercent } from '../shared/libraryPercents.ts'
import { analyzeRunSnapshot } from './analyzeRunRegistry.ts'
import type { ServerState } from './serverState.ts'
import { startAnalyzeRun } from './startAnalyzeRun.ts'

const LIBRARY_SLICE_WAIT_MS = 5000

/**
 * Has the share of the library processed that a new user chose, once the takes they watched are done. Should they start a
 * run themselves before that, theirs counts.
 */
export function startLibrarySliceAfterSetup(server: ServerState, percent: LibraryPercent) {
  const run = analyzeRunSnapshot()
  if (run?.active) {
    if (run.kind === 'first-use') {
      setTimeout(() => startLibrarySliceAfterSetup(server, percent), LIBRARY_SLICE_WAIT_MS).unref()
    }
    return
  }
  logger.info('first_use.library_slice', { percent })
  // Nobody waits for an answer. The window sees by the run's status how it went.
  startAnalyzeRun(server, { percent, force: false, fullTranscript: true }).catch(() => {})
}
