import type { TranscriptSegment } from './transcript.ts'

/**
 * Were the times heard? An edit gives lines without one their place in the list, and a single typed line 0. Blank lines have
 * no time of their own.
 */
export function hasMachineTimes(segments: readonly TranscriptSegment[] | null) {
  const times = (segments ?? []).filter(({ text }) => text.trim()).map(({ t }) => t)
  const [first = 0] = times
  if (times.length < 2) return first > 0 && Number.isFinite(first)
  return (
    times.every(Number.isFinite) &&
    times.some((time, index) => time !== index) &&
    times.some((time) => time !== first)
  )
}
