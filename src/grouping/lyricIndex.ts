import { type PreparedLyrics, scoreLyrics } from './compareLyrics.ts'
import type { PhraseNumbers } from './phraseNumbers.ts'

interface IndexedText {
  lyrics: PreparedLyrics
  phrases: number
  scores: Map<number, number>
}

/**
 * The lyric scores of all pairs among many texts. Each phrase is looked up once a text, where comparing pair by pair would
 * look it up once a pair; and only texts that share enough phrases are compared any further.
 */
export class LyricIndex {
  readonly #numbers: PhraseNumbers
  readonly #minPhraseJaccard: number
  readonly #texts: IndexedText[] = []
  readonly #textsWith: number[][] = []
  /** How many phrases each text shares with the one being added. */
  readonly #shared: number[] = []

  constructor(numbers: PhraseNumbers, minPhraseJaccard: number) {
    this.#numbers = numbers
    this.#minPhraseJaccard = minPhraseJaccard
  }

  /** Texts are numbered as they come. */
  add(lyrics: PreparedLyrics) {
    const words = lyrics.tokens.map((word) => this.#numbers.word(word))
    const phrases = new Set(
      words.slice(2).map((word, at) => this.#numbers.triple(words[at] ?? 0, words[at + 1] ?? 0, word)),
    )
    const text = this.#texts.length
    const added = { lyrics, phrases: phrases.size, scores: new Map<number, number>() }
    this.#texts.push(added)
    this.#shared.fill(0).push(0)
    for (const phrase of phrases) {
      const textsWith = this.#textsWith[phrase] ?? []
      this.#textsWith[phrase] = textsWith
      textsWith.push(text)
      for (const other of textsWith) this.#shared[other] = (this.#shared[other] ?? 0) + 1
    }
    for (const [place, count] of this.#shared.entries()) {
      const other = this.#texts[place]
      if (count === 0 || !other) continue
      const jaccard = count / (added.phrases + other.phrases - count)
      if (jaccard < this.#minPhraseJaccard) continue
      const { score } = scoreLyrics(lyrics, other.lyrics, jaccard)
      other.scores.set(text, score)
      added.scores.set(place, score)
    }
  }

  /** How alike it is to each text that shares enough phrases with it, itself included. */
  scoresOf(text: number): ReadonlyMap<number, number> {
    return this.#texts[text]?.scores ?? new Map()
  }
}
