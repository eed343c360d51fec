/** Older libraries hold ratings from 0 to 10 in place of the two tags. */
const KEEP_RATING = 7

export const isKeepRating = (rating: number | null) => rating !== null && rating >= KEEP_RATING
export const isHoldRating = (rating: number | null) => rating !== null && rating < KEEP_RATING

const LOWEST = [234, 179, 8] as const
const HIGHEST = [22, 101, 52] as const

/** From amber at 0 to deep green at 10. */
export function ratingColor(rating: number) {
  const share = Math.min(Math.max(rating, 0), 10) / 10
  const channel = (index: 0 | 1 | 2) => Math.round(LOWEST[index] + (HIGHEST[index] - LOWEST[index]) * share)
  return `rgb(${channel(0)}, ${channel(1)}, ${channel(2)})`
}
