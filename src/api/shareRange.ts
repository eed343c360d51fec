/** A part of a recording, in seconds from its start. */
export interface ShareRange {
  startSeconds: number
  endSeconds: number
}

type ShareRangeRequest =
  { kind: 'none' } | { kind: 'invalid'; error: string } | ({ kind: 'range' } & ShareRange)

export const SHARE_RANGE_MIN_SECONDS = 1

/** The part that a query asks for. Half a range is refused: more than was chosen must never leave the app. */
export function parseShareRange(
  query: URLSearchParams,
  minSeconds = SHARE_RANGE_MIN_SECONDS,
): ShareRangeRequest {
  const invalid = (error: string) => ({ kind: 'invalid', error }) as const
  const start = query.get('startSeconds')?.trim()
  const end = query.get('endSeconds')?.trim()
  if (!start && !end) return { kind: 'none' }
  if (!start || !end) return invalid('startSeconds and endSeconds must be given together')
  const startSeconds = Number(start)
  const endSeconds = Number(end)
  if (!Number.isFinite(startSeconds) || !Number.isFinite(endSeconds)) {
    return invalid('startSeconds and endSeconds must be numbers')
  }
  if (startSeconds < 0) return invalid('startSeconds must not be negative')
  // Without the millionth, 1.3 to 2.3 would be refused for what binary fractions lose.
  if (endSeconds - startSeconds < minSeconds - 1e-6) {
    return invalid(`A shared part must be at least ${minSeconds}s`)
  }
  return { kind: 'range', startSeconds, endSeconds }
}

/** The window may have an older length of the file in mind. Where none is known, the range stays as asked for. */
export function clampShareRange(range: ShareRange, durationSeconds: number | null): ShareRange {
  if (!durationSeconds || !Number.isFinite(durationSeconds)) return range
  const endSeconds = Math.min(range.endSeconds, durationSeconds)
  const latestStart = Math.max(0, endSeconds - SHARE_RANGE_MIN_SECONDS)
  return { startSeconds: Math.min(range.startSeconds, latestStart), endSeconds }
}
