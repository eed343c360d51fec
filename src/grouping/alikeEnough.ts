import { type GroupingCandidate, type PairComparison, sharesEnoughLines } from './comparePair.ts'
import type { GroupingThresholds } from './thresholds.ts'

/** Whether two times are close together on one day, as this Mac counts its days. */
export function isSameSession(a: string | null, b: string | null, minutes: number) {
  if (a === null || b === null) return false
  const [one, other] = [new Date(a), new Date(b)]
  const isClose = Math.abs(one.getTime() - other.getTime()) <= minutes * 60_000
  return isClose && one.toDateString() === other.toDateString()
}

/** Whether their comparison makes two takes one song: as a pair, or as the centre of a group and a member of it. */
export function isAlikeEnough(
  a: GroupingCandidate,
  b: GroupingCandidate,
  { basis, score, lyricScore = 0, lines }: PairComparison,
  role: 'pair' | 'centre',
  thresholds: GroupingThresholds,
) {
  if (basis === 'none') return false
  const { lyric, lineScore, embedding, centreLyric, centreLineScore, centreEmbedding } = thresholds
  const [byLyrics, byLines, bySound] =
    role === 'pair' ? [lyric, lineScore, embedding] : [centreLyric, centreLineScore, centreEmbedding]
  const haveLines = lines !== undefined && sharesEnoughLines(lines, thresholds)
  const isEnough = (scale: number) =>
    basis === 'audio'
      ? score >= bySound * scale
      : lyricScore >= byLyrics * scale || (haveLines && lines.score >= byLines * scale)
  if (isEnough(1)) return true
  return (
    isEnough(thresholds.sessionScale) && isSameSession(a.recordedAt, b.recordedAt, thresholds.sessionMinutes)
  )
}
