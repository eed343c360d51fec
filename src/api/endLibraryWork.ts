import { setTimeout } from 'node:timers/promises'
import { isLinkingNotes } from '../apple-notes/refreshNoteLinks.ts'
import { isGroupingLibrary } from '../grouping/refreshLibrary.ts'
import { isContainerSyncRunning } from '../sync/syncCoordinator.ts'
import { stopAnalyzeRun } from './analyzeRunRegistry.ts'
import { inFlightProcess } from './routes/processing.ts'

const LOOK_AGAIN_MS = 100

/**
 * Cancels the run and waits until nothing that was asked of this server works on the library any more. False when it took
 * longer than that: a take in hand is always finished.
 */
export async function endLibraryWork(timeoutMs: number) {
  const deadline = performance.now() + timeoutMs
  for (;;) {
    // Again each time, since another run may have begun while the rest was waited for.
    if (!(await stopAnalyzeRun(deadline - performance.now()))) return false
    const isBusy =
      inFlightProcess.size > 0 || isGroupingLibrary() || isLinkingNotes() || isContainerSyncRunning()
    if (!isBusy) return true
    if (performance.now() >= deadline) return false
    await setTimeout(LOOK_AGAIN_MS)
  }
}
