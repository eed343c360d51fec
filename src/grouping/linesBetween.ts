import {
  type LineMatching,
  type LineScore,
  type PreparedLine,
  type PreparedLines,
  scoreLines,
} from './compareLines.ts'
import { type FoundIn, LineFinder } from './lineFinder.ts'
import { PhraseNumbers } from './phraseNumbers.ts'

/**
 * The scores of all pairs of a text and another, as `compareLines` has them, found by looking for each line once. Pairs that
 * share no line are left out.
 */
export function scoreLinesBetween(
  texts: readonly PreparedLines[],
  others: readonly PreparedLines[],
  { lineMatch, hookWeight }: LineMatching,
) {
  const numbers = new PhraseNumbers()
  const finderOf = (all: readonly PreparedLines[]) => {
    const finder = new LineFinder(numbers, lineMatch)
    for (const prepared of all) finder.add(prepared)
    return finder
  }
  const inTexts = finderOf(texts)
  const inOthers = finderOf(others)

  function* scoresOf(lines: readonly PreparedLine[], finder: LineFinder, isLonger: (at: number) => boolean) {
    const foundIn = new Map(lines.map((line): [PreparedLine, FoundIn] => [line, finder.find(line.tokens)]))
    for (const at of new Set(Array.from(foundIn.values()).flatMap((found) => [...found.keys()]))) {
      if (!isLonger(at)) continue
      const score = scoreLines(lines, (line) => foundIn.get(line)?.get(at) ?? null, hookWeight)
      yield { at, score }
    }
  }

  // The shorter text's lines are looked for; of two with as many, those of the first.
  const linesOf = (all: readonly PreparedLines[], at: number) => all[at]?.lines.length ?? 0
  const scores: { text: number; other: number; score: LineScore }[] = []
  for (const [text, { lines }] of texts.entries()) {
    const found = scoresOf(lines, inOthers, (other) => linesOf(others, other) >= lines.length)
    for (const { at, score } of found) scores.push({ text, other: at, score })
  }
  for (const [other, { lines }] of others.entries()) {
    const found = scoresOf(lines, inTexts, (text) => linesOf(texts, text) > lines.length)
    for (const { at, score } of found) scores.push({ text: at, other, score })
  }
  return scores.sort((a, b) => a.text - b.text || a.other - b.other)
}
