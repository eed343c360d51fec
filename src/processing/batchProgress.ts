import type { AnalyzeRunProgress, NextTier } from '../shared/analyzeRun.ts'
import type { ContentStyle } from '../shared/contentStyles.ts'

export interface ByteFigures {
  totalBytes: number
  budgetBytes: number
  selectedBytes: number
}

/** Where in a run its takes of one length come. */
export interface TierPlace {
  /** Counted from 1. */
  tierIndex: number
  tierCount: number
  tierLabel: string
}

/** Each name only where there is one. */
export interface NamedTake {
  sourceId: string
  currentTitle?: string
  currentTakeName?: string
}

export interface MemoryFigures {
  freeMemBytes: number
  totalMemBytes: number
}

/** A place in a list, counted from 1. */
interface Counted {
  index: number
  total: number
}

/** What was heard in a take, or why nothing was, and how many takes went so. */
export type HeardTake =
  | { ok: true; contentStyle: ContentStyle; confidence: number; okCount: number }
  | { ok: false; error: string; failedCount: number }

/** What a run over many recordings tells while it works. */
export type BatchRunProgress =
  | ({ phase: 'start'; total: number; tierCount: number } & ByteFigures)
  /** A take was listened to. */
  | ({ phase: 'item'; bytesProcessed: number; etaSeconds?: number } & Counted &
      NamedTake &
      HeardTake &
      ByteFigures &
      TierPlace &
      MemoryFigures)
  /** Takes are about to be written down and named; one reached a step; one is done. */
  | ({ phase: 'titles'; etaSeconds?: number } & Counted & TierPlace)
  | ({ phase: 'titles'; currentStep: NonNullable<AnalyzeRunProgress['currentStep']> } & NamedTake &
      TierPlace &
      MemoryFigures)
  | ({ phase: 'titles'; newTitle?: string; etaSeconds?: number } & Counted & NamedTake & TierPlace)
  | ({ phase: 'awaiting'; nextTier: NextTier } & TierPlace & MemoryFigures)
  | { phase: 'grouping' }
  | ({
      phase: 'done'
      okCount: number
      failedCount: number
      skippedCount: number
      bytesProcessed: number
      titleOkCount: number
      titleFailedCount: number
      cancelled?: boolean
    } & ByteFigures)
