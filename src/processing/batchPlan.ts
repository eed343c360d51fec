import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import type { ByteFigures } from './batchProgress.ts'
import { partitionByDurationTiers, type TierWork } from './durationTiers.ts'
import { selectBySizeBudget, sortRecordingsByDateDesc } from './sizeBudget.ts'

/** What isn't done yet, newest first. Without its sound nobody can work on a recording. */
export const selectPending = (
  recordings: readonly VoiceMemoRecord[],
  done: ReadonlySet<string>,
  force = false,
) =>
  sortRecordingsByDateDesc(recordings).filter(
    ({ sourceId, resolvedBackupPath }) => resolvedBackupPath && (force || !done.has(sourceId)),
  )

export interface BatchPlanOptions {
  /** The share of the work to do, by the size of its audio. */
  percent: number
  force: boolean
  suggestTitles: boolean
  analyzed: ReadonlySet<string>
  /** Have their words, and a title or a name that is kept. */
  titled: ReadonlySet<string>
}

/** Takes of about one length: all are listened to before the first is written down and named. */
export interface PlannedTier extends TierWork {
  toHear: readonly VoiceMemoRecord[]
  toTitle: readonly VoiceMemoRecord[]
  /** Those of `toTitle` that still need a title: the others are passed over. */
  untitled: readonly VoiceMemoRecord[]
}

export interface BatchPlan {
  toHear: readonly VoiceMemoRecord[]
  bytes: ByteFigures
  tiers: readonly PlannedTier[]
}

/** What a run works on, in its order. What it listens to it also names, beside its share of what was only heard before. */
export function planBatch(
  recordings: readonly VoiceMemoRecord[],
  { percent, force, suggestTitles, analyzed, titled }: BatchPlanOptions,
): BatchPlan {
  const heard = selectBySizeBudget(selectPending(recordings, analyzed, force), percent)
  const named = selectBySizeBudget(selectPending(recordings, titled, force), percent)
  const toHear = new Set(heard.selected)
  const toTitle = new Set(suggestTitles ? [...toHear, ...named.selected] : [])
  const { totalBytes, budgetBytes, selectedBytes } = toHear.size || !suggestTitles ? heard : named
  return {
    toHear: heard.selected,
    bytes: { totalBytes, budgetBytes, selectedBytes },
    tiers: partitionByDurationTiers([...new Set([...toHear, ...toTitle])]).map((work) => {
      const ofTier = work.recordings.filter((recording) => toTitle.has(recording))
      return {
        ...work,
        toHear: work.recordings.filter((recording) => toHear.has(recording)),
        toTitle: ofTier,
        untitled: ofTier.filter(({ sourceId }) => force || !titled.has(sourceId)),
      }
    }),
  }
}
