import { isHook, type LineScore, type PreparedLine, type PreparedLines, scoreLines } from './compareLines.ts'
import { type FoundIn, LineFinder } from './lineFinder.ts'
import type { PhraseNumbers } from './phraseNumbers.ts'
import type { GroupingThresholds } from './thresholds.ts'

/** The line scores of all pairs among many texts, found by looking for each line once. */
export class LineIndex {
  readonly #thresholds: GroupingThresholds
  readonly #finder: LineFinder
  readonly #texts: (readonly PreparedLine[])[] = []

  constructor(numbers: PhraseNumbers, thresholds: GroupingThresholds) {
    this.#thresholds = thresholds
    this.#finder = new LineFinder(numbers, thresholds.lineMatch)
  }

  /** Texts are numbered as they come. */
  add(prepared: PreparedLines) {
    this.#finder.add(prepared)
    this.#texts.push(prepared.lines)
  }

  /** For each text, as `compareLines` has them, its scores with those that share enough lines to count. */
  scoreAll() {
    const { minCountedLines, hookWeight } = this.#thresholds
    const scores = this.#texts.map(() => new Map<number, LineScore>())
    for (const [text, lines] of this.#texts.entries()) {
      if (lines.length < minCountedLines) continue
      const foundIn = new Map(lines.map((line) => [line, this.#finder.find(line.tokens)]))
      for (const other of this.#sharingEnough(foundIn)) {
        // The shorter text's lines are looked for; of two with as many, those of the first.
        const more = (this.#texts[other]?.length ?? 0) - lines.length
        if (more < 0) continue
        const score = scoreLines(lines, (line) => foundIn.get(line)?.get(other) ?? null, hookWeight)
        scores[text]?.set(other, score)
        if (more > 0) scores[other]?.set(text, score)
      }
    }
    return scores
  }

  #sharingEnough(foundIn: ReadonlyMap<PreparedLine, FoundIn>) {
    const { minSharedLines } = this.#thresholds
    const shared = new Map<number, number>()
    for (const [line, texts] of foundIn) {
      for (const [text, found] of texts) {
        // One hook is enough.
        shared.set(text, (shared.get(text) ?? 0) + (isHook(line, found) ? minSharedLines : 1))
      }
    }
    return [...shared.keys()].filter((text) => (shared.get(text) ?? 0) >= minSharedLines)
  }
}
