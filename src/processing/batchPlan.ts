import { isSemanticTitle } from '../voice-memos/memoNames.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import type { ByteFigures } from './batchProgress.ts'
import { partitionByDurationTiers, type TierWork } from './durationTiers.ts'
import { selectBySizeBudget, sortRecordingsByDateDesc } from './sizeBudget.ts'

const withSound = (recordings: readonly VoiceMemoRecord[]) =>
  sortRecordingsByDateDesc(recordings).filter(({ resolvedBackupPath }) => resolvedBackupPath)

/** What still has to be listened to, newest first. A take that failed is tried again. */
export const selectAcousticPending = (
  recordings: readonly VoiceMemoRecord[],
  analyzed: ReadonlySet<string>,
  force = false,
) => withSound(recordings).filter(({ sourceId }) => force || !analyzed.has(sourceId))

/** What still has no title, newest first. */
export const selectTitlePending = (
  recordings: readonly VoiceMemoRecord[],
  titled: ReadonlySet<string>,
  force = false,
  { preserveIncomingTitles = false } = {},
) =>
  withSound(recordings).filter(
    ({ sourceId, title }) =>
      force || !(titled.has(sourceId) || (preserveIncomingTitles && isSemanticTitle(title))),
  )

export interface BatchPlanOptions {
  /** The share of the work to do, by the size of its audio. */
  percent: number
  force: boolean
  suggestTitles: boolean
  preserveIncomingTitles: boolean
  analyzed: ReadonlySet<string>
  titled: ReadonlySet<string>
}

/** Takes of about one length: all are listened to before the first is written down and named. */
export interface PlannedTier extends TierWork {
  toHear: readonly VoiceMemoRecord[]
  toTitle: readonly VoiceMemoRecord[]
  /** Those that have no title yet: the others are passed over. */
  untitled: readonly VoiceMemoRecord[]
}

export interface BatchPlan {
  toHear: readonly VoiceMemoRecord[]
  bytes: ByteFigures
  tiers: readonly PlannedTier[]
}

/** What a run works on, in its order. What it listens to it also names, beside its share of what only lacks a title. */
export function planBatch(
  recordings: readonly VoiceMemoRecord[],
  { percent, force, suggestTitles, preserveIncomingTitles, analyzed, titled }: BatchPlanOptions,
): BatchPlan {
  const heard = selectBySizeBudget(selectAcousticPending(recordings, analyzed, force), percent)
  const named = selectBySizeBudget(
    selectTitlePending(recordings, titled, force, { preserveIncomingTitles }),
    percent,
  )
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
