/** More words, or pairs of words, than any library has. The product of two numbers below it is still exact. */
const MOST = 2 ** 26

function numberOf<Key>(numbers: Map<Key, number>, key: Key) {
  const known = numbers.get(key)
  if (known !== undefined) return known
  numbers.set(key, numbers.size)
  return numbers.size - 1
}

/** Numbers words, and phrases of two or three. They take far less room than the text, and are found sooner. */
export class PhraseNumbers {
  readonly #words = new Map<string, number>()
  readonly #pairs = new Map<number, number>()
  readonly #triples = new Map<number, number>()

  word(word: string) {
    return numberOf(this.#words, word)
  }

  /** Takes the words' numbers. */
  pair(first: number, second: number) {
    return numberOf(this.#pairs, first * MOST + second)
  }

  triple(first: number, second: number, third: number) {
    return numberOf(this.#triples, this.pair(first, second) * MOST + third)
  }
}
