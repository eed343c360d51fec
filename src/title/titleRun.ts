import type { ReadableIndex } from '../database/access.ts'
import { listSettledTitleSourceIds, listTitledSourceIds, withWords } from '../database/progress.ts'
import { getRecordingState } from '../database/recordingState.ts'
import { withIndex as libraryIndex, type WithIndex } from '../database/withIndex.ts'
import { isRunCancelledError } from '../runtime/runControl.ts'
import { loadLocalEnv } from '../settings/env.ts'
import { isPreserveIncomingTitlesEnabled } from '../settings/switches.ts'
import type { RecordingWithSound } from '../transcription/take.ts'
import type { TitlePushOutcome } from '../voice-memos/renaming/titleSync.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { suggestOne, type TitleItemOptions } from './suggestOne.ts'

export type TitleRunProgress =
  | { phase: 'start'; total: number }
  | {
      phase: 'item'
      /** Counted from 1. */
      index: number
      total: number
      sourceId: string
      suggestedTitle: string | null
      ok: boolean
      error?: string
    }
  | { phase: 'done'; okCount: number; failedCount: number }

export interface TitleRunOptions extends TitleItemOptions {
  recordings: readonly VoiceMemoRecord[]
  /** The next take waits until this is done with the one before. */
  onProgress?: ((progress: TitleRunProgress) => unknown) | undefined
}

export interface TitleRunResult {
  okCount: number
  failedCount: number
  /** How many takes there were to work on. */
  queued: number
  /** In the order they were done. */
  titledIds: string[]
  cancelled: boolean
  /** Why a take failed. Its rows may not tell: words that were there before it stay as they are. */
  errorBySourceId: ReadonlyMap<string, string>
  phoneSyncBySourceId: ReadonlyMap<string, TitlePushOutcome>
}

/** Recordings that are done, as far as the user's settings say so. */
export const listDoneIds = (index: ReadableIndex) =>
  withWords(
    index,
    isPreserveIncomingTitlesEnabled() ? listSettledTitleSourceIds(index) : listTitledSourceIds(index),
  )

/** Has the words of each recording written down and, unless only they are wanted, finds its title in them. */
export async function runTitleSuggestions(
  { recordings, onProgress, ...options }: TitleRunOptions,
  withIndex: WithIndex = libraryIndex,
): Promise<TitleRunResult> {
  loadLocalEnv()
  const done = options.force ? null : withIndex(listDoneIds)
  const takes = recordings.filter(
    (recording): recording is RecordingWithSound =>
      recording.resolvedBackupPath !== null && !done?.has(recording.sourceId),
  )
  const total = takes.length
  let okCount = 0
  let cancelled = false
  const titledIds: string[] = []
  const errorBySourceId = new Map<string, string>()
  const phoneSyncBySourceId = new Map<string, TitlePushOutcome>()

  onProgress?.({ phase: 'start', total })
  try {
    for (const [place, take] of takes.entries()) {
      await options.control?.checkpoint()
      const { sourceId } = take
      // The user may have deleted it since the run began.
      if (withIndex((index) => getRecordingState(index, sourceId)) === 'deleted') continue
      const { ok, title, error, phoneSync } = await suggestOne(take, options, withIndex)
      if (ok) okCount++
      if (ok && options.suggestTitle !== false) titledIds.push(sourceId)
      if (error !== undefined) errorBySourceId.set(sourceId, error)
      if (phoneSync) phoneSyncBySourceId.set(sourceId, phoneSync)
      await onProgress?.({
        phase: 'item',
        index: place + 1,
        total,
        sourceId,
        suggestedTitle: title,
        ok,
        ...(error !== undefined && { error }),
      })
    }
  } catch (error) {
    if (!isRunCancelledError(error)) throw error
    cancelled = true
  }
  const failedCount = errorBySourceId.size
  onProgress?.({ phase: 'done', okCount, failedCount })
  return { okCount, failedCount, queued: total, titledIds, cancelled, errorBySourceId, phoneSyncBySourceId }
}
