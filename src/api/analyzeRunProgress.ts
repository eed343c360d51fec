/*
 * Folds the events of a batch run into one flat progress record. STARTING is the record before any
 * event; progressAfter builds the next one from the last record and an event, changing neither.
 * Later spreads win over earlier ones, so what an event tells overrides what was just cleared.
 */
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

/**
 * Spread before the event's own fields, so that names told along with a new take survive the
 * clearing.
 */
const NAMELESS = { currentTitle: null, currentTakeName: null, currentNewTitle: null }

/**
 * What an event doesn't tell stays as it was. But the names of one take never stand beside another, nor does the time that
 * one kind of work still needs beside the next kind.
 */
export function progressAfter(progress: AnalyzeRunProgress, event: BatchRunProgress): AnalyzeRunProgress {
  const phase = PHASE[event.phase]
  const sourceId = 'sourceId' in event ? event.sourceId : progress.currentSourceId
  // Only fields that the record already has come through: budgetBytes is dropped, and sourceId and
  // newTitle are carried over by hand under their other names.
  const told = Object.entries(event).filter(([field]) => field in progress)
  return {
    ...progress,
    ...(sourceId !== progress.currentSourceId && NAMELESS),
    ...(phase !== progress.phase && { currentStep: null, etaSeconds: null }),
    ...Object.fromEntries(told),
    currentSourceId: sourceId,
    ...('newTitle' in event && { currentNewTitle: event.newTitle }),
    phase,
    nextTier: event.phase === 'awaiting' ? event.nextTier : null,
  }
}
