import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { sortRecordingsByDateDesc } from './sizeBudget.ts'

/** More than are picked, so that the picks lie apart. */
const FIRST_USE_CANDIDATE_COUNT = 20
/** How far back the picks go, as a share of the takes. */
const FIRST_USE_REACH = 0.75

/** The first and the last always take part. */
export function pickEvenlySpaced<T>(items: readonly T[], count: number) {
  if (count <= 0) return []
  if (items.length <= count) return [...items]
  const last = items.length - 1
  // Divided last, so that no half is lost.
  const places = new Set(
    Array.from({ length: count }, (_, pick) => Math.round((pick * last) / (count - 1 || 1))),
  )
  return items.filter((_, place) => places.has(place))
}

const lengthOf = ({ durationSeconds }: VoiceMemoRecord) => durationSeconds ?? Number.POSITIVE_INFINITY

/**
 * The takes that a new user sees processed: from most of the library and not only from last week, the shortest first, so
 * that something happens within the first minute.
 */
export function selectFirstUseQueue(recordings: readonly VoiceMemoRecord[], takeCount: number) {
  const playable = recordings.filter(({ resolvedBackupPath, deleted }) => resolvedBackupPath && !deleted)
  const reach = Math.max(takeCount, Math.ceil(FIRST_USE_REACH * playable.length))
  const within = sortRecordingsByDateDesc(playable).slice(0, reach)
  const picks = pickEvenlySpaced(pickEvenlySpaced(within, FIRST_USE_CANDIDATE_COUNT), takeCount)
  return picks.sort((a, b) =>
    lengthOf(a) === lengthOf(b) ? a.sourceId.localeCompare(b.sourceId) : lengthOf(a) - lengthOf(b),
  )
}
