import { compareLines, type LineScore, prepareLines } from './compareLines.ts'
import { compareLyrics, type PreparedLyrics, prepareLyrics } from './compareLyrics.ts'
import { DEFAULT_GROUPING_THRESHOLDS, type GroupingThresholds } from './thresholds.ts'
import { cosineSimilarity } from './vectors.ts'

/** One take as grouping sees it. What isn't known is null. */
export interface GroupingCandidate {
  sourceId: string
  transcript: string | null
  contentStyle: string | null
  /** Only names a group. */
  title: string | null
  embedding: readonly number[] | null
  recordedAt: string | null
  /** The transcript's timed lines. */
  segments: readonly string[] | null
}

/** How alike two takes are: by their words, else by their sound. */
export interface PairComparison {
  score: number
  basis: 'lyrics' | 'audio' | 'none'
  /** By the whole texts. */
  lyricScore?: number
  lines?: LineScore
}

export const NOTHING_ALIKE: PairComparison = { score: 0, basis: 'none' }

export const hasEnoughWords = (
  { usable, distinctWords }: PreparedLyrics,
  { minDistinctWords }: GroupingThresholds,
) => usable && distinctWords >= minDistinctWords

export const sharesEnoughLines = (
  { matches, hookMatches }: LineScore,
  { minSharedLines }: GroupingThresholds,
) => matches >= minSharedLines || hookMatches > 0

/** For takes that both have enough words: nothing else counts then. */
export function judgeWords(
  lyricScore: number,
  lines: LineScore | null,
  thresholds: GroupingThresholds,
): PairComparison {
  const lineScore = lines && sharesEnoughLines(lines, thresholds) ? lines.score : 0
  const score = Math.max(lyricScore, lineScore)
  return score > 0 ? { score, basis: 'lyrics', lyricScore, ...(lines && { lines }) } : NOTHING_ALIKE
}

const isSpoken = ({ contentStyle }: GroupingCandidate) => contentStyle?.toLowerCase() === 'spoken'

/** For takes of which one at least has too few words. Talk sounds alike whatever it's about. */
export function judgeSound(
  a: GroupingCandidate,
  b: GroupingCandidate,
  { audio }: GroupingThresholds,
): PairComparison {
  if (!audio || isSpoken(a) || isSpoken(b) || !a.embedding?.length || !b.embedding?.length)
    return NOTHING_ALIKE
  return { score: cosineSimilarity(a.embedding, b.embedding), basis: 'audio' }
}

/** Compares two takes alone. For a whole library `measureLikeness` comes to the same results sooner. */
export function compareCandidates(
  a: GroupingCandidate,
  b: GroupingCandidate,
  changed: Partial<GroupingThresholds> = {},
): PairComparison {
  const thresholds = { ...DEFAULT_GROUPING_THRESHOLDS, ...changed }
  const [lyricsOfA, lyricsOfB] = [prepareLyrics(a.transcript), prepareLyrics(b.transcript)]
  if (!hasEnoughWords(lyricsOfA, thresholds) || !hasEnoughWords(lyricsOfB, thresholds)) {
    return judgeSound(a, b, thresholds)
  }
  const { jaccard, score } = compareLyrics(lyricsOfA, lyricsOfB)
  const linesOfA = prepareLines(a.transcript, a.segments, thresholds)
  const linesOfB = prepareLines(b.transcript, b.segments, thresholds)
  const haveLines = Math.min(linesOfA.lines.length, linesOfB.lines.length) >= thresholds.minCountedLines
  return judgeWords(
    jaccard >= thresholds.minPhraseJaccard ? score : 0,
    thresholds.lines && haveLines ? compareLines(linesOfA, linesOfB, thresholds) : null,
    thresholds,
  )
}
