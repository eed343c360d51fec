import { type LineScore, prepareLines } from './compareLines.ts'
import { prepareLyrics } from './compareLyrics.ts'
import { hasEnoughWords, judgeWords, type PairComparison } from './comparePair.ts'
import { LineIndex } from './lineIndex.ts'
import { LyricIndex } from './lyricIndex.ts'
import { PhraseNumbers } from './phraseNumbers.ts'
import type { GroupingThresholds } from './thresholds.ts'

export interface Words {
  transcript: string | null
  segments: readonly string[] | null
}

/**
 * Compares all texts with each other as `compareCandidates` would, by going through each once. Answers each text's number,
 * null for one with too few words, and by these numbers the comparisons of all texts that have something in common.
 */
export function compareTexts(texts: readonly Words[], thresholds: GroupingThresholds) {
  const phraseNumbers = new PhraseNumbers()
  const lyricIndex = new LyricIndex(phraseNumbers, thresholds.minPhraseJaccard)
  const lineIndex = new LineIndex(phraseNumbers, thresholds)
  let count = 0

  function read({ transcript, segments }: Words) {
    const lyrics = prepareLyrics(transcript)
    if (!hasEnoughWords(lyrics, thresholds)) return null
    lyricIndex.add(lyrics)
    if (thresholds.lines) lineIndex.add(prepareLines(transcript, segments, thresholds))
    return count++
  }

  // Speech models make the same words up for many takes. Those are read once.
  const known = new Map<string, number | null>()
  const numbers = texts.map((text) => {
    const words = JSON.stringify([text.transcript, text.segments])
    if (!known.has(words)) known.set(words, read(text))
    return known.get(words) ?? null
  })

  const allLineScores = lineIndex.scoreAll()
  const comparisons = Array.from({ length: count }, (_, text) => {
    const lyricScores = lyricIndex.scoresOf(text)
    const lineScores = allLineScores[text] ?? new Map<number, LineScore>()
    const others = new Set([...lyricScores.keys(), ...lineScores.keys()])
    return new Map(
      Array.from(others, (other): [number, PairComparison] => [
        other,
        judgeWords(lyricScores.get(other) ?? 0, lineScores.get(other) ?? null, thresholds),
      ]),
    )
  })
  return { numbers, comparisons }
}
