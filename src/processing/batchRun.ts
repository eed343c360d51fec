import { readyAnalysis, storeFailedAnalysis } from '../analysis/analysisRows.ts'
import { ANALYZER_VERSION } from '../analysis/analyzerVersion.ts'
import { type AcousticAnalysis, classifyAudioFile, windowStarts } from '../analysis/runSoundClassify.ts'
import { refreshNoteLinks } from '../apple-notes/refreshNoteLinks.ts'
import { durationOr30 } from '../audio/duration.ts'
import { upsertAnalysis } from '../database/analyses.ts'
import { listAnalyzedSourceIds } from '../database/progress.ts'
import { getRecordingState } from '../database/recordingState.ts'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { logger } from '../diagnostics/logger.ts'
import { runRefreshSuggestedGroupsForLibrary } from '../grouping/refreshLibrary.ts'
import { startAwakeClock } from '../runtime/awakeClock.ts'
import { memoryHeadroom } from '../runtime/hardware.ts'
import {
  isAbortError,
  isRunCancelledError,
  RunCancelledError,
  type RunControl,
} from '../runtime/runControl.ts'
import { isPreserveIncomingTitlesEnabled } from '../settings/switches.ts'
import type { BatchRunResult } from '../shared/analyzeRun.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { listDoneIds, runTitleSuggestions } from '../title/titleRun.ts'
import { heardWindow } from '../transcription/hearWords.ts'
import { cameWithName, takeFileName, voiceMemosName } from '../voice-memos/memoNames.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { audioPathOf } from './analyzeRecording.ts'
import { type BatchPlan, type PlannedTier, planBatch } from './batchPlan.ts'
import type { BatchRunProgress, HeardTake, MemoryFigures, NamedTake, TierPlace } from './batchProgress.ts'
import { RollingEta } from './rollingEta.ts'
import { routeRecording } from './routeRecording.ts'

export interface BatchRunOptions {
  recordings: readonly VoiceMemoRecord[]
  /** The share of the work to do, by the size of its audio. */
  percent: number
  /** Works on finished takes again. */
  force?: boolean | undefined
  /** Off, takes are only listened to. */
  suggestTitles?: boolean | undefined
  /** Hears whole takes. Otherwise one window of each has to do. */
  fullTranscript?: boolean | undefined
  /** Waits for the user before the takes of each next length. */
  pauseBetweenTiers?: boolean | undefined
  control?: RunControl | undefined
  onProgress?: ((progress: BatchRunProgress) => void) | undefined
}

export function namedTake(recording: VoiceMemoRecord): NamedTake {
  const { sourceId, title, originalRelativePath } = recording
  // The files of what was made in the app are named after their ids, which tell nobody anything.
  const takeName = voiceMemosName(recording) ?? (title ? null : takeFileName(originalRelativePath))
  return {
    sourceId,
    ...(title && { currentTitle: title }),
    ...(takeName && { currentTakeName: takeName }),
  }
}

function memoryFigures(): MemoryFigures {
  const { freeBytes, totalBytes } = memoryHeadroom()
  return { freeMemBytes: freeBytes, totalMemBytes: totalBytes }
}

/** What it costs to tell how a take sounds goes by the places that are listened at. */
const soundWork = ({ durationSeconds }: VoiceMemoRecord) => windowStarts(durationOr30(durationSeconds)).length

class BatchRun {
  readonly #options: BatchRunOptions
  readonly #plan: BatchPlan
  readonly #withIndex: WithIndex
  /** Apart, since each takes another time, and many takes keep the name they came with. */
  readonly #soundEta = new RollingEta()
  readonly #wordsEta = new RollingEta()
  readonly #namesEta = new RollingEta()
  readonly #clock = startAwakeClock()
  readonly #analyzedIds: string[] = []
  #failedCount = 0
  #bytesProcessed = 0
  /** Those that got no title included. */
  readonly #writtenDownIds: string[] = []
  readonly #titledIds: string[] = []
  #titleQueued = 0
  #titleOkCount = 0
  #titleFailedCount = 0

  constructor(options: BatchRunOptions, plan: BatchPlan, withIndex: WithIndex) {
    this.#options = options
    this.#plan = plan
    this.#withIndex = withIndex
  }

  async run(): Promise<BatchRunResult> {
    const { control } = this.#options
    const { toHear, tiers, bytes } = this.#plan
    this.#report({ phase: 'start', total: toHear.length, tierCount: tiers.length, ...bytes })
    try {
      for (const [before, tier] of tiers.entries()) await this.#workOn(tier, before)
    } catch (error) {
      if (!isRunCancelledError(error)) throw error
    } finally {
      this.#clock.stop()
    }
    if (!control?.cancelled && (this.#analyzedIds.length || this.#titledIds.length)) {
      this.#report({ phase: 'grouping' })
      await runRefreshSuggestedGroupsForLibrary(this.#withIndex)
    }
    // After a cancelled run, too: the next one leaves these takes alone.
    const recordingIds = this.#writtenDownIds
    if (recordingIds.length) await refreshNoteLinks({ recordingIds }, this.#withIndex)
    const counts = {
      okCount: this.#analyzedIds.length,
      failedCount: this.#failedCount,
      skippedCount: 0,
      titleOkCount: this.#titleOkCount,
      titleFailedCount: this.#titleFailedCount,
      ...bytes,
    }
    const cancelled = control?.cancelled ?? false
    const bytesProcessed = this.#bytesProcessed
    this.#report({ phase: 'done', ...counts, bytesProcessed, ...(tiers.length && { cancelled }) })
    return {
      ...counts,
      queued: toHear.length,
      titleQueued: this.#titleQueued,
      analyzedIds: this.#analyzedIds,
      selectedIds: toHear.map(({ sourceId }) => sourceId),
      titledIds: this.#titledIds,
      cancelled,
    }
  }

  #report(event: BatchRunProgress) {
    this.#options.onProgress?.(event)
  }

  async #workOn(tier: PlannedTier, tiersBefore: number) {
    const place: TierPlace = {
      tierIndex: tiersBefore + 1,
      tierCount: this.#plan.tiers.length,
      tierLabel: tier.tier.label,
    }
    if (tiersBefore > 0 && this.#options.pauseBetweenTiers) await this.#waitBefore(tier, place)
    await this.#hearAll(tier.toHear, place)
    if (tier.toTitle.length) await this.#titleAll(tier, place)
  }

  /** A run that nobody could resume doesn't wait. */
  async #waitBefore(next: PlannedTier, place: TierPlace) {
    const { control } = this.#options
    if (!control) return
    const estimates = [
      this.#soundEta.estimate(next.toHear.map(soundWork)),
      this.#titlesEstimate(next.untitled),
    ].filter((seconds) => seconds !== null)
    this.#report({
      phase: 'awaiting',
      ...place,
      nextTier: {
        label: next.tier.label,
        fileCount: next.recordings.length,
        totalDurationSeconds: next.totalDurationSeconds,
        etaSeconds: estimates.length ? estimates.reduce((sum, seconds) => sum + seconds) : null,
      },
      ...memoryFigures(),
    })
    control.pause()
    await control.checkpoint()
  }

  /** In seconds of sound that are written down. */
  #wordsWork({ durationSeconds }: VoiceMemoRecord) {
    const { fullTranscript = false } = this.#options
    return heardWindow({ durationSeconds, fullTranscript }).sampleSeconds
  }

  /** How long it takes to write these down and name them; null as long as one kind of that was never seen. */
  #titlesEstimate(takes: readonly VoiceMemoRecord[]) {
    const keepsNames = !this.#options.force && isPreserveIncomingTitlesEnabled()
    const nameless = takes.filter((take) => !keepsNames || !cameWithName(take))
    const words = this.#wordsEta.estimate(takes.map((take) => this.#wordsWork(take)))
    const names = nameless.length ? this.#namesEta.estimate(nameless.map(() => 1)) : 0
    return words === null || names === null ? null : words + names
  }

  async #hearAll(takes: readonly VoiceMemoRecord[], place: TierPlace) {
    for (const [at, take] of takes.entries()) {
      await this.#options.control?.checkpoint()
      // The user may have deleted it since the run began.
      if (this.#withIndex((index) => getRecordingState(index, take.sourceId)) === 'deleted') continue
      const memory = memoryFigures()
      const outcome = await this.#hear(take)
      this.#bytesProcessed += take.fileSizeBytes ?? 0
      const etaSeconds = outcome.ok ? this.#soundEta.estimate(takes.slice(at + 1).map(soundWork)) : null
      this.#report({
        phase: 'item',
        index: at + 1,
        total: takes.length,
        ...namedTake(take),
        ...outcome,
        ...(etaSeconds !== null && { etaSeconds }),
        bytesProcessed: this.#bytesProcessed,
        ...this.#plan.bytes,
        ...place,
        ...memory,
      })
    }
  }

  /** One that can't be heard doesn't stop the others. */
  async #hear(take: VoiceMemoRecord): Promise<HeardTake> {
    const { sourceId } = take
    const startedAt = this.#clock.now()
    let heard: AcousticAnalysis
    try {
      heard = await classifyAudioFile({
        audioPath: audioPathOf(take),
        durationSeconds: durationOr30(take.durationSeconds),
        signal: this.#options.control?.signal,
      })
    } catch (error) {
      if (isAbortError(error)) throw new RunCancelledError()
      this.#withIndex((index) => storeFailedAnalysis(index, sourceId, error))
      return { ok: false, error: errorMessage(error), failedCount: ++this.#failedCount }
    }
    this.#withIndex((index) => upsertAnalysis(index, readyAnalysis(sourceId, heard)))
    this.#soundEta.observe(this.#clock.now() - startedAt, soundWork(take))
    const { contentStyle, confidence } = heard
    return { ok: true, contentStyle, confidence, okCount: this.#analyzedIds.push(sourceId) }
  }

  /** One that can't be sent on doesn't stop the others, and has its title all the same. */
  async #route(take: VoiceMemoRecord) {
    try {
      await routeRecording(take, this.#withIndex)
    } catch (error) {
      logger.warn('batch.route_failed', { sourceId: take.sourceId, message: errorMessage(error) })
    }
  }

  /** Writes takes down and names them. */
  async #titleAll({ toTitle: takes, untitled }: PlannedTier, place: TierPlace) {
    const { force, fullTranscript, control } = this.#options
    const byId = new Map(takes.map((take) => [take.sourceId, take]))
    const timeFor = (left: readonly VoiceMemoRecord[]) => {
      const etaSeconds = this.#titlesEstimate(left)
      return etaSeconds !== null && { etaSeconds }
    }
    let begunAt = 0
    let writtenAt: number | null = null
    this.#report({ phase: 'titles', index: 0, total: takes.length, ...timeFor(untitled), ...place })
    const run = await runTitleSuggestions(
      {
        recordings: takes,
        force,
        fullTranscript,
        control,
        onItemStep: ({ step, sourceId }) => {
          const take = byId.get(sourceId)
          if (!take) return
          // Counted from here, a run that was paused before this take isn't taken for a slow one.
          if (step === 'preparing') begunAt = this.#clock.now()
          writtenAt = step === 'titling' ? this.#clock.now() : null
          this.#report({
            phase: 'titles',
            currentStep: step,
            ...namedTake(take),
            ...place,
            ...memoryFigures(),
          })
        },
        onProgress: async (event) => {
          const take = event.phase === 'item' && byId.get(event.sourceId)
          if (!take) return
          this.#writtenDownIds.push(take.sourceId)
          const now = this.#clock.now()
          this.#wordsEta.observe((writtenAt ?? now) - begunAt, this.#wordsWork(take))
          if (writtenAt !== null) this.#namesEta.observe(now - writtenAt, 1)
          const { index, total, suggestedTitle: newTitle } = event
          this.#report({
            phase: 'titles',
            index,
            total,
            ...namedTake(take),
            ...(newTitle && { newTitle }),
            ...timeFor(untitled.slice(untitled.indexOf(take) + 1)),
            ...place,
          })
          await this.#route(take)
        },
      },
      this.#withIndex,
    )
    this.#titleQueued += run.queued
    this.#titleOkCount += run.okCount
    this.#titleFailedCount += run.failedCount
    this.#titledIds.push(...run.titledIds)
    if (run.cancelled) throw new RunCancelledError()
  }
}

/**
 * Works through a share of what the library still needs, the short takes first: tells what each sounds like, then writes
 * it down and names it. At its end it suggests anew which takes are one song, and which notes they sing. It may last for
 * hours. A cancelled run keeps what it has finished.
 */
export function runBatchAnalyzeBySize(options: BatchRunOptions, withIndex: WithIndex = libraryIndex) {
  const { recordings, percent, force = false, suggestTitles = true } = options
  const done = withIndex((index) => ({
    analyzed: listAnalyzedSourceIds(index, ANALYZER_VERSION),
    titled: listDoneIds(index),
  }))
  const plan = planBatch(recordings, { percent, force, suggestTitles, ...done })
  return new BatchRun(options, plan, withIndex).run()
}
