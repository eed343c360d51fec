import type { AnalyzeRunSnapshot, LibrarySlice } from '../shared/analyzeRun.ts'
import { LIBRARY_PERCENTS } from '../shared/libraryPercents.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { totalSeconds } from './durationTiers.ts'
import { selectBySizeBudget } from './sizeBudget.ts'

/** With less than that, the pace would be anybody's guess. */
const MIN_RATE_TAKES = 3
const MIN_RATE_AUDIO_SECONDS = 60

/** How many seconds a run has worked for each second of audio; null while that can't be told. */
export function rateFromRun(
  run: Pick<AnalyzeRunSnapshot, 'startedAt' | 'finishedAt' | 'ledger'> | null,
  durations: ReadonlyMap<string, number | null>,
  now = Date.now(),
) {
  if (!run) return null
  // Takes that the run passed over cost it no time.
  const processed = run.ledger.filter(({ outcome, at }) => outcome === 'processed' && at >= run.startedAt)
  const audioSeconds = processed.reduce((sum, { sourceId }) => sum + (durations.get(sourceId) ?? 0), 0)
  if (processed.length < MIN_RATE_TAKES || audioSeconds < MIN_RATE_AUDIO_SECONDS) return null
  const end = run.finishedAt === null ? now : Date.parse(run.finishedAt)
  const seconds = (end - Date.parse(run.startedAt)) / 1000
  return seconds > 0 ? seconds / audioSeconds : null
}

/** What each share of the takes that wait, newest first, would mean. */
export const librarySlices = (pending: readonly VoiceMemoRecord[], rate: number | null) =>
  LIBRARY_PERCENTS.map((percent): LibrarySlice => {
    const { selected, selectedBytes } = selectBySizeBudget(pending, percent)
    const seconds = totalSeconds(selected)
    return {
      percent,
      count: selected.length,
      bytes: selectedBytes,
      audioSeconds: Math.round(seconds),
      etaSeconds: rate === null || seconds === 0 ? null : Math.round(rate * seconds),
    }
  })
