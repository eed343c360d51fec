import type { LibraryPercent } from './libraryPercents.ts'

/** What a run over many recordings did. */
export interface BatchRunResult {
  /** Recordings that were listened to, well or badly. */
  okCount: number
  failedCount: number
  /** Always 0: what a run chose it works on. */
  skippedCount: number
  /** How many there were to listen to, and how many to write down and name. */
  queued: number
  titleQueued: number
  /** The audio that still had to be worked on, the share of it that was asked for, and what came together. */
  totalBytes: number
  budgetBytes: number
  selectedBytes: number
  analyzedIds: readonly string[]
  selectedIds: readonly string[]
  titleOkCount: number
  titleFailedCount: number
  titledIds: readonly string[]
  cancelled: boolean
}

export interface AnalyzeRunSummary extends BatchRunResult {
  percent: number
  totalBytesLabel: string
  budgetBytesLabel: string
  selectedBytesLabel: string
}

/** The takes that a run stopped before, for the user to go on with. */
export interface NextTier {
  label: string
  fileCount: number
  totalDurationSeconds: number
  etaSeconds: number | null
}

/** How far a run is, and which take it's at. */
export interface AnalyzeRunProgress {
  phase: 'starting' | 'analyzing' | 'titling' | 'grouping' | 'awaiting' | 'done'
  /** Of the takes of one length that are listened to, or written down and named, just now. */
  index: number
  total: number
  okCount: number
  failedCount: number
  skippedCount: number
  titleOkCount: number
  titleFailedCount: number
  bytesProcessed: number
  selectedBytes: number
  totalBytes: number
  /** Counted from 1. */
  tierIndex: number
  tierCount: number
  tierLabel: string | null
  currentSourceId: string | null
  /** Its title where it comes from, what it's called there, and what this run has just called it. */
  currentTitle: string | null
  currentTakeName: string | null
  currentNewTitle: string | null
  currentStep: 'preparing' | 'transcribing' | 'titling' | null
  chunkIndex: number | null
  chunkCount: number | null
  etaSeconds: number | null
  nextTier: NextTier | null
  peakRssBytes: number | null
  freeMemBytes: number | null
  totalMemBytes: number | null
  meanCpuPercent: number | null
}

/** How the work on a take ended. `kind` is a word for what it is. */
export interface TakeOutcome {
  outcome: 'processed' | 'failed'
  kind: string | null
}

/** A take that a run has finished. */
export interface AnalyzeRunLedgerEntry extends Partial<TakeOutcome> {
  sourceId: string
  title: string | null
  takeName: string | null
  newTitle: string | null
  at: string
}

/** What kinds of takes a run found. */
export interface FirstUseCounts {
  songs: number
  spokenIdeas: number
  instrumentals: number
  lyricsFound: number
}

/** The first takes that a new user sees processed, or a share of the library. */
export type AnalyzeRunKind = 'first-use' | 'library'

export interface AnalyzeRunSnapshot {
  runId: string
  kind: AnalyzeRunKind
  /** "cancelled" as soon as that was asked for. */
  state: 'running' | 'paused' | 'cancelled' | 'done' | 'failed'
  /** Until the take in hand is finished, too. */
  active: boolean
  startedAt: string
  finishedAt: string | null
  percent: number
  force: boolean
  pauseBetweenTiers: boolean
  progress: AnalyzeRunProgress
  takesDone: number
  takesTotal: number
  /** The last of them, oldest first. */
  ledger: readonly AnalyzeRunLedgerEntry[]
  counts: FirstUseCounts
  result: AnalyzeRunSummary | null
  error: string | null
}

/** The answer of GET `/api/analyze/status`. */
export interface AnalyzeStatusResponse {
  active: boolean
  /** The last one, also after its end. */
  run: AnalyzeRunSnapshot | null
}

/** The answer of POST `/api/analyze/pause`, `resume` and `cancel`. */
export interface AnalyzeCommandResponse {
  ok: true
  changed: boolean
  state: AnalyzeRunSnapshot['state']
  run: AnalyzeRunSnapshot | null
}

/** What a share of the recordings that wait would mean. */
export interface LibrarySlice {
  percent: LibraryPercent
  count: number
  bytes: number
  audioSeconds: number
  etaSeconds: number | null
}

/** The answer of GET `/api/library/slices`. */
export interface LibrarySlicesResponse {
  pendingCount: number
  /** Seconds of work for each second of audio. */
  rate: number | null
  slices: readonly LibrarySlice[]
}

/** The answer of GET `/api/library/summary`. */
export interface LibrarySummary {
  available: boolean
  /** There only on a Mac that never recorded a memo: it isn't access that is missing. */
  noStore?: true
  count: number
  earliestYear: number | null
  latestYear: number | null
  totalBytes: number
}
