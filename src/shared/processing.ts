import type { ApiAnalysis } from './apiRecording.ts'

export type ProcessPhase = 'classifying' | 'transcribing' | 'preparing' | 'titling' | 'done' | 'error'

/** How far the work on one recording is. */
export interface ProcessProgress {
  phase: ProcessPhase
  /** From 0 to 100. */
  percent: number
  /** Why it failed. */
  message?: string
}

/** What was heard in a recording, as whoever asked for it gets told. */
export interface AnalysisSummary extends ApiAnalysis {
  sourceId: string
}
