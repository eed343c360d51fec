/** A part of a take that the user frames on its waveform, in seconds from the start of the file. */
export interface TimeRange {
  startSeconds: number
  endSeconds: number
}

export type RangeEdge = 'start' | 'end'

/** No clip is shorter. */
const SNIPPET_MIN_SECONDS = 1
/** How far a key moves an edge, alone and with Shift. */
const NUDGE_SECONDS = 0.1
const COARSE_NUDGE_SECONDS = 1
/** What is framed at first. */
const DEFAULT_SECONDS = 10
/** The player's reports come just short of the end. */
const LOOP_EDGE_SECONDS = 0.02
/** What a length loses by being rounded on its way here. */
const ROUNDING_SECONDS = 0.0005

const between = (low: number, value: number, high: number) => Math.max(low, Math.min(value, high))

const spanOf = ({ startSeconds, endSeconds }: TimeRange) => endSeconds - startSeconds

/** The range as it can be cut: inside the take, its edges in order, and long enough where the take is. */
export function clampRange({ startSeconds, endSeconds }: TimeRange, duration: number): TimeRange {
  const edges = [startSeconds, endSeconds].map((seconds) => between(0, seconds, duration))
  const range = { startSeconds: Math.min(...edges), endSeconds: Math.max(...edges) }
  if (spanOf(range) >= SNIPPET_MIN_SECONDS) return range
  const later = range.startSeconds + SNIPPET_MIN_SECONDS
  if (later <= duration) return { ...range, endSeconds: later }
  const earlier = range.endSeconds - SNIPPET_MIN_SECONDS
  return earlier >= 0 ? { ...range, startSeconds: earlier } : { startSeconds: 0, endSeconds: duration }
}

export const isCuttable = (range: TimeRange, duration: number) =>
  range.startSeconds >= 0 &&
  range.endSeconds <= duration + ROUNDING_SECONDS &&
  // Without the millionth, 1.3 to 2.3 would be too short for what binary fractions lose.
  spanOf(range) >= SNIPPET_MIN_SECONDS - 1e-6

/** A range may reach over what the trim leaves out. Nobody hears that, so nobody is sent it either. */
export const heardPart = (range: TimeRange, trim: TimeRange): TimeRange => ({
  startSeconds: Math.max(range.startSeconds, trim.startSeconds),
  endSeconds: Math.min(range.endSeconds, trim.endSeconds),
})

/** An edge stops a clip's least length before the other one. */
export function moveEdge(range: TimeRange, edge: RangeEdge, to: number, duration: number): TimeRange {
  const seconds = between(0, to, duration)
  return edge === 'start'
    ? { ...range, startSeconds: Math.min(seconds, Math.max(0, range.endSeconds - SNIPPET_MIN_SECONDS)) }
    : {
        ...range,
        endSeconds: Math.max(seconds, Math.min(duration, range.startSeconds + SNIPPET_MIN_SECONDS)),
      }
}

export function nudgeEdge(
  range: TimeRange,
  edge: RangeEdge,
  direction: 1 | -1,
  duration: number,
  { coarse = false } = {},
) {
  const from = edge === 'start' ? range.startSeconds : range.endSeconds
  const step = coarse ? COARSE_NUDGE_SECONDS : NUDGE_SECONDS
  return moveEdge(range, edge, from + direction * step, duration)
}

/** The whole range moves and keeps its length. */
export function moveRangeTo(range: TimeRange, start: number, duration: number): TimeRange {
  const span = Math.min(spanOf(range), duration)
  const startSeconds = between(0, start, duration - span)
  return { startSeconds, endSeconds: startSeconds + span }
}

/** What is framed first, from the playhead on. */
export const initialRange = (position: number, duration: number) =>
  moveRangeTo({ startSeconds: 0, endSeconds: DEFAULT_SECONDS }, position, duration)

export const isInsideRange = ({ startSeconds, endSeconds }: TimeRange, position: number) =>
  position >= startSeconds && position < endSeconds

/** Who listens to the range hears it again and again. Who began behind it listens to something else. */
export const shouldLoopBack = (position: number, { endSeconds }: TimeRange, wasInside: boolean) =>
  wasInside && position >= endSeconds - LOOP_EDGE_SECONDS
