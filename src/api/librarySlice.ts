import { logger } from '../diagnostics/logger.ts'
import type { LibraryPercent } from '../shared/libraryPercents.ts'
import { analyzeRunSnapshot } from './analyzeRunRegistry.ts'
import type { ServerState } from './serverState.ts'
import { startAnalyzeRun } from './startAnalyzeRun.ts'

const LIBRARY_SLICE_WAIT_MS = 5000

/** The share that waits for the first takes to be done. */
let waiting: { look: () => void; timer: NodeJS.Timeout } | null = null

function lookLater(look: () => void) {
  waiting = { look, timer: setTimeout(look, LIBRARY_SLICE_WAIT_MS).unref() }
}

/** Keeps the share that waits from being begun. Answers how to let it wait on. */
export function holdLibrarySlice() {
  const held = waiting
  clearTimeout(held?.timer)
  waiting = null
  return () => {
    if (held) lookLater(held.look)
  }
}

/**
 * Has the share of the library processed that a new user chose, once the takes they watched are done. Should they start a
 * run themselves before that, theirs counts, and after a Start over nobody waits for it any more.
 */
export function startLibrarySliceAfterSetup(server: ServerState, percent: LibraryPercent) {
  const { startOvers } = server
  function look() {
    waiting = null
    if (!server.firstUseComplete || server.startOvers !== startOvers) return
    const run = analyzeRunSnapshot()
    if (run?.active) {
      if (run.kind === 'first-use') lookLater(look)
      return
    }
    logger.info('first_use.library_slice', { percent })
    // Nobody waits for an answer. The window sees by the run's status how it went.
    startAnalyzeRun(server, { percent, force: false, fullTranscript: true }).catch(() => {})
  }
  holdLibrarySlice()
  look()
}
