import { type PreparedLines, sharedInOrder, type TimesFound } from './compareLines.ts'
import type { PhraseNumbers } from './phraseNumbers.ts'

/** As many words as most lines have, and one more on either side. */
const REACH = 12

/** A bit for each word. Different words may share one. */
const bitsOf = (words: readonly number[]) => words.reduce((bits, word) => bits | (1 << word), 0)

/** How a line was found, by the number of the text. */
export type FoundIn = ReadonlyMap<number, TimesFound>

/**
 * Finds a line in many texts at once, by the same rule as `compareLines` does in one: wherever two of its words stand next
 * to each other, the words around are compared. Mostly one look at their bits tells that too many are missing.
 */
export class LineFinder {
  readonly #numbers: PhraseNumbers
  readonly #lineMatch: number
  /** The words of all texts in a row, with a gap before each text. */
  readonly #words: number[] = []
  /** For each place the bits of the words around it, and its text. */
  readonly #around: number[] = []
  readonly #textAt: number[] = []
  readonly #starts: number[] = []
  readonly #ends: number[] = []
  /** Where two words stand next to each other in a line. */
  readonly #placesOf: number[][] = []
  readonly #isInLine: boolean[] = []
  readonly #known = new Map<string, FoundIn>()

  constructor(numbers: PhraseNumbers, lineMatch: number) {
    this.#numbers = numbers
    this.#lineMatch = lineMatch
  }

  /** Texts are numbered as they come. All must be here before the first search. */
  add({ stream, pairs }: PreparedLines) {
    const words = stream.map((word) => this.#numbers.word(word))
    const start = this.#words.length + REACH
    const text = this.#starts.push(start) - 1
    this.#ends.push(start + words.length)
    // A line that lacks its first words there would start in the gap. It's looked for at the start of the text.
    for (let place = -REACH; place < words.length; place++) {
      const near = Math.max(0, place)
      this.#words.push(words[place] ?? 0)
      this.#around.push(bitsOf(words.slice(Math.max(0, near - 1), near - 1 + REACH)))
      this.#textAt.push(text)
    }
    for (const places of pairs.values()) {
      const [first = 0] = places
      const pair = this.#numbers.pair(words[first] ?? 0, words[first + 1] ?? 0)
      const known = this.#placesOf[pair] ?? []
      this.#placesOf[pair] = known
      for (const place of places) known.push(start + place)
    }
  }

  /** In which texts a line is sung. */
  find(tokens: readonly string[]): FoundIn {
    const key = tokens.join(' ')
    const found = this.#known.get(key) ?? this.#search(tokens.map((word) => this.#numbers.word(word)))
    this.#known.set(key, found)
    return found
  }

  #search(line: readonly number[]) {
    const { length } = line
    const bits = length + 2 > REACH ? 0 : bitsOf(line)
    let spare = 0
    while ((length - spare - 1) / length >= this.#lineMatch) spare++

    const sungAt = new Map<number, { first: number; last: number }>()
    for (const word of line) this.#isInLine[word] = true
    for (const [offset, word] of line.slice(0, -1).entries()) {
      const pair = this.#numbers.pair(word, line[offset + 1] ?? 0)
      for (const place of this.#placesOf[pair] ?? []) {
        let missing = bits & ~(this.#around[place - offset] ?? 0)
        for (let left = spare; left > 0; left--) missing &= missing - 1
        if (missing !== 0) continue

        const text = this.#textAt[place] ?? 0
        const textStart = this.#starts[text] ?? 0
        const start = Math.max(textStart, place - offset)
        const known = sungAt.get(text)
        if (known && start >= known.first && start <= known.last) continue
        const from = Math.max(textStart, start - 1)
        const to = Math.min(this.#ends[text] ?? 0, start + length + 1)
        let present = 0
        for (let at = from; at < to; at++) if (this.#isInLine[this.#words[at] ?? 0]) present++
        if (present < length - spare) continue
        if (sharedInOrder(line, this.#words.slice(from, to)) < length - spare) continue
        sungAt.set(text, {
          first: Math.min(start, known?.first ?? start),
          last: Math.max(start, known?.last ?? start),
        })
      }
    }
    for (const word of line) this.#isInLine[word] = false
    return new Map(
      Array.from(sungAt, ([text, { first, last }]): [number, TimesFound] => [
        text,
        last - first >= length ? 'again' : 'once',
      ]),
    )
  }
}
