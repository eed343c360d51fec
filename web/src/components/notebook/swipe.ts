/** A two-finger swipe on a trackpad comes as wheel events, in pixels. */
const START = 6
const COMMIT = 110
const FURTHEST = 170

/** How long after its last event a swipe is over. */
export const SWIPE_END_MS = 140

/** An event that goes more down than sideways scrolls the list. */
export const startsSwipe = (deltaX: number, deltaY: number) =>
  Math.abs(deltaX) >= START && Math.abs(deltaX) > Math.abs(deltaY)

/** Fingers that move left scroll to the right, and the row follows the fingers. */
export const nextSwipeOffset = (offset: number, deltaX: number) =>
  Math.min(Math.max(offset - deltaX, -FURTHEST), FURTHEST)

/** Which way a swipe acts when it ends here; null when it wasn't far enough. */
export function swipeOutcome(offset: number) {
  if (offset <= -COMMIT) return 'left'
  return offset >= COMMIT ? 'right' : null
}
