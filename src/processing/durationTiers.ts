import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { sortRecordingsByDateDesc } from './sizeBudget.ts'

/** Short takes are worked on first, so that the first minutes of a run show finished ones. */
export const DURATION_TIERS = [
  { id: 'short', label: 'Under 1 min', minSeconds: 0, maxSeconds: 60 },
  { id: 'medium', label: '1–3 min', minSeconds: 60, maxSeconds: 180 },
  { id: 'long', label: '3–8 min', minSeconds: 180, maxSeconds: 480 },
  { id: 'xl', label: 'Over 8 min', minSeconds: 480, maxSeconds: Number.POSITIVE_INFINITY },
] as const

export interface TierWork {
  tier: (typeof DURATION_TIERS)[number]
  /** Newest first. */
  recordings: readonly VoiceMemoRecord[]
  totalDurationSeconds: number
}

export const totalSeconds = (recordings: readonly VoiceMemoRecord[]) =>
  recordings.reduce((sum, { durationSeconds }) => sum + (durationSeconds ?? 0), 0)

/** A length that can't be true comes last: nobody knows how long it takes. */
function tierOf({ durationSeconds }: VoiceMemoRecord) {
  const seconds = durationSeconds ?? 0
  const isWithin = ({ minSeconds, maxSeconds }: TierWork['tier']) =>
    seconds >= minSeconds && seconds < maxSeconds
  return DURATION_TIERS.find(isWithin) ?? DURATION_TIERS.at(-1)
}

/** The tiers that have any of these recordings. */
export function partitionByDurationTiers(recordings: readonly VoiceMemoRecord[]): TierWork[] {
  const sorted = sortRecordingsByDateDesc(recordings)
  return DURATION_TIERS.map((tier) => {
    const ofTier = sorted.filter((recording) => tierOf(recording) === tier)
    return { tier, recordings: ofTier, totalDurationSeconds: totalSeconds(ofTier) }
  }).filter(({ recordings: ofTier }) => ofTier.length)
}
