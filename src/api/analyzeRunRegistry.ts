import { setTimeout } from 'node:timers/promises'
import type { ReadableIndex } from '../database/access.ts'
import { type HeardKind, listHeardKinds } from '../database/heardKinds.ts'
import { shownMessage } from '../filesystem/shownMessage.ts'
import type { BatchRunProgress } from '../processing/batchProgress.ts'
import { emptyCounts, tallyTakes } from '../processing/firstUseCounts.ts'
import { RunControl } from '../runtime/runControl.ts'
import type {
  AnalyzeRunKind,
  AnalyzeRunLedgerEntry,
  AnalyzeRunProgress,
  AnalyzeRunSnapshot,
  AnalyzeRunSummary,
  FirstUseCounts,
} from '../shared/analyzeRun.ts'
import { progressAfter, STARTING } from './analyzeRunProgress.ts'

/** The window asks every second, and shows only the last takes. */
const ANALYZE_RUN_LEDGER_LIMIT = 50

export class AnalyzeRunConflictError extends Error {
  override name = 'AnalyzeRunConflictError'

  constructor(message = 'An analyze run is already in progress') {
    super(message)
  }
}

export interface AnalyzeRunOptions {
  /** The share of the library's audio to work on. */
  percent: number
  force: boolean
  pauseBetweenTiers?: boolean
  kind?: AnalyzeRunKind
}

let runsBegun = 0

/** One run, for whoever began it: they alone tell how far it is and when it has ended. */
class AnalyzeRunHandle {
  readonly runId = `run-${Date.now()}-${++runsBegun}`
  readonly control = new RunControl()
  readonly kind: AnalyzeRunKind
  readonly pauseBetweenTiers: boolean
  readonly #asked: Pick<AnalyzeRunOptions, 'percent' | 'force'>
  readonly #startedAt = new Date().toISOString()
  #finishedAt: string | null = null
  #endState: 'done' | 'cancelled' | 'failed' | null = null
  #progress: AnalyzeRunProgress = STARTING
  #ledger: AnalyzeRunLedgerEntry[] = []
  readonly #finishedIds = new Set<string>()
  #queuedTakes = 0
  /** What the index said of the finished takes, and which of them it has to be asked for. */
  readonly #kinds = new Map<string, HeardKind>()
  readonly #unread = new Set<string>()
  #result: AnalyzeRunSummary | null = null
  #error: string | null = null

  constructor({ percent, force, pauseBetweenTiers = false, kind = 'library' }: AnalyzeRunOptions) {
    this.#asked = { percent, force }
    this.pauseBetweenTiers = pauseBetweenTiers
    this.kind = kind
  }

  get active() {
    return this.#endState === null
  }

  get state() {
    return this.#endState ?? this.control.state
  }

  setQueuedTakes(count: number) {
    this.#queuedTakes = Math.max(0, count)
  }

  report(event: BatchRunProgress) {
    this.#progress = progressAfter(this.#progress, event)
    if (!('sourceId' in event)) return
    const { sourceId, currentTitle, currentTakeName = null } = event
    // Only what is done has a place among the others.
    if ('index' in event) this.recordFinishedTake(sourceId, currentTitle ?? null, currentTakeName)
    const entry = this.#ledger.find((finished) => finished.sourceId === sourceId)
    if (!entry || event.phase !== 'titles') return
    if (currentTitle !== undefined) entry.title = currentTitle
    if ('newTitle' in event) entry.newTitle = event.newTitle
  }

  /**
   * A take that is told twice, as heard and as titled, counts once. Its words are there only the second time. One that was
   * finished before this run is told with what came of it then.
   */
  recordFinishedTake(
    sourceId: string,
    title: string | null,
    takeName: string | null,
    { newTitle = null, at = new Date().toISOString() }: Partial<AnalyzeRunLedgerEntry> = {},
  ) {
    this.#unread.add(sourceId)
    if (this.#finishedIds.has(sourceId)) return
    this.#finishedIds.add(sourceId)
    const entry = { sourceId, title, takeName, newTitle, at }
    this.#ledger = [...this.#ledger, entry].slice(-ANALYZE_RUN_LEDGER_LIMIT)
  }

  finishOk(result: AnalyzeRunSummary) {
    this.#end(result.cancelled ? 'cancelled' : 'done')
    this.#progress = { ...this.#progress, phase: 'done', currentStep: null }
    this.#result = result
  }

  /** The progress stays, and tells how far the run came. */
  finishFailed(error: unknown) {
    this.#end('failed')
    this.#error = shownMessage(error)
  }

  /** Asks only for takes that were finished since the last time: a long run has thousands. */
  counts(index: ReadableIndex) {
    if (this.#unread.size) {
      for (const take of listHeardKinds(index, this.#unread)) this.#kinds.set(take.sourceId, take)
      this.#unread.clear()
    }
    return tallyTakes(this.#kinds.values())
  }

  snapshot(counts: FirstUseCounts): AnalyzeRunSnapshot {
    return {
      runId: this.runId,
      kind: this.kind,
      state: this.state,
      active: this.active,
      startedAt: this.#startedAt,
      finishedAt: this.#finishedAt,
      ...this.#asked,
      pauseBetweenTiers: this.pauseBetweenTiers,
      progress: structuredClone(this.#progress),
      takesDone: this.#finishedIds.size,
      takesTotal: this.#queuedTakes,
      ledger: structuredClone(this.#ledger),
      counts,
      result: this.#result,
      error: this.#error,
    }
  }

  #end(state: 'done' | 'cancelled' | 'failed') {
    this.#endState = state
    this.#finishedAt = new Date().toISOString()
  }
}

export type { AnalyzeRunHandle }

/** The run of this process: the one that goes on, or the last one, whose result the window may still want. */
let current: AnalyzeRunHandle | null = null

export const analyzeRunInProgress = () => current?.active ?? false

/** Two runs would work on the same recordings, so a second one is refused until the first has really ended. */
export function beginAnalyzeRun(options: AnalyzeRunOptions) {
  if (analyzeRunInProgress()) throw new AnalyzeRunConflictError()
  current = new AnalyzeRunHandle(options)
  return current
}

export const analyzeRunSnapshot = (counts = emptyCounts()) => current?.snapshot(counts) ?? null

/** What kinds of takes the run has found so far. */
export const analyzeRunCounts = (index: ReadableIndex) => current?.counts(index) ?? emptyCounts()

export type AnalyzeRunCommand = 'pause' | 'resume' | 'cancel'

/** Null when there is no run to command. */
export function commandAnalyzeRun(command: AnalyzeRunCommand) {
  if (!current?.active) return null
  const changed = current.control[command]()
  return { changed, state: current.state }
}

/** Cancels the run, for work that can't go on beside it. False when the take in hand took longer than that. */
export async function stopAnalyzeRun(timeoutMs: number, pollMs = 100) {
  const deadline = Date.now() + timeoutMs
  commandAnalyzeRun('cancel')
  while (analyzeRunInProgress()) {
    if (Date.now() >= deadline) return false
    await setTimeout(pollMs)
  }
  return true
}
