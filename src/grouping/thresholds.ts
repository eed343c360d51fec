import { DEFAULT_LINE_MATCHING, type LineMatching } from './compareLines.ts'

/** What two takes need to count as one song. */
export interface GroupingThresholds extends LineMatching {
  /** How alike their words must be … */
  lyric: number
  /** … or their sound, where there are too few words. */
  embedding: number
  /** `lyric` and `embedding` between a take and the one in the middle of its group. */
  centreLyric: number
  centreEmbedding: number
  /** Takes of one day that lie no further apart were made in one session … */
  sessionMinutes: number
  /** … and need only this part of every threshold. */
  sessionScale: number
  /** Different words that a take needs to be compared by them. */
  minDistinctWords: number
  /** With fewer phrases in common, two texts have only their subject in common. Above 0. */
  minPhraseJaccard: number
  audio: boolean
  lines: boolean
  /** How much of one text must be sung in the other … */
  lineScore: number
  centreLineScore: number
  /** … and how many lines that must be, unless one is a hook. */
  minSharedLines: number
  /** Different lines that a take needs to be compared by them. */
  minCountedLines: number
}

export const DEFAULT_GROUPING_THRESHOLDS: GroupingThresholds = {
  lyric: 0.38,
  embedding: 0.72,
  centreLyric: 0.29,
  centreEmbedding: 0.72,
  sessionMinutes: 15,
  sessionScale: 0.75,
  minDistinctWords: 8,
  minPhraseJaccard: 0.08,
  audio: false,
  lines: true,
  ...DEFAULT_LINE_MATCHING,
  lineScore: 0.3,
  centreLineScore: 0.3,
  minSharedLines: 2,
  minCountedLines: 4,
}
