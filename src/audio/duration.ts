const UNKNOWN_DURATION_SECONDS = 30

const SHORTEST_SECONDS = 0.5

/** The length to reckon with when a recording's own is missing or can't be believed. */
export const durationOr30 = (seconds: number | null | undefined) =>
  Math.max(SHORTEST_SECONDS, seconds || UNKNOWN_DURATION_SECONDS)

/** How much of a window fits before the recording ends. Never nothing: the length may be a little out. */
export const windowLength = (windowSeconds: number, startSeconds: number, durationSeconds: number) =>
  Math.min(windowSeconds, Math.max(SHORTEST_SECONDS, durationSeconds - startSeconds))
