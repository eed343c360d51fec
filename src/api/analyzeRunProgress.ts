import type { BatchRunProgress } from '../processing/batchProgress.ts'
import type { AnalyzeRunProgress } from '../shared/analyzeRun.ts'

export const STARTING: Readonly<AnalyzeRunProgress> = {
  phase: 'starting',
  index: 0,
  total: 0,
  okCount: 0,
  failedCount: 0,
  skippedCount: 0,
  titleOkCount: 0,
  titleFailedCount: 0,
  bytesProcessed: 0,
  selectedBytes: 0,
  totalBytes: 0,
  tierIndex: 0,
  tierCount: 0,
  tierLabel: null,
  currentSourceId: null,
  currentTitle: null,
  currentTakeName: null,
  currentNewTitle: null,
  currentStep: null,
  chunkIndex: null,
  chunkCount: null,
  etaSeconds: null,
  nextTier: null,
  peakRssBytes: null,
  freeMemBytes: null,
  totalMemBytes: null,
  meanCpuPercent: null,
}

const PHASE: Record<BatchRunProgress['phase'], AnalyzeRunProgress['phase']> = {
  start: 'analyzing',
  item: 'analyzing',
  titles: 'titling',
  grouping: 'grouping',
  awaiting: 'awaiting',
  done: 'done',
}

const NAMELESS = { currentTitle: null, currentTakeName: null, currentNewTitle: null }

/** What an event doesn't tell stays as it was, but the names of one take never stand beside another. */
export function progressAfter(progress: AnalyzeRunProgress, event: BatchRunProgress): AnalyzeRunProgress {
  const { phase } = event
  const sourceId = 'sourceId' in event ? event.sourceId : progress.currentSourceId
  const told = Object.entries(event).filter(([field]) => field in progress)
  return {
    ...progress,
    ...(sourceId !== progress.currentSourceId && NAMELESS),
    ...Object.fromEntries(told),
    currentSourceId: sourceId,
    ...('newTitle' in event && { currentNewTitle: event.newTitle }),
    // What follows the last take is about no take.
    ...((phase === 'grouping' || phase === 'done') && { currentStep: null }),
    phase: PHASE[phase],
    nextTier: phase === 'awaiting' ? event.nextTier : null,
  }
}
