import { addToList } from '../shared/addToList.ts'
import type { SungWord } from './sungWords.ts'

export const MIN_PHRASE_WORDS = 2
export const MAX_PHRASE_WORDS = 12

export interface RepeatedPhrase {
  text: string
  /** As it was first written, as far as its words have a spelling of their own. */
  written: string
  /** Its first word, each time after the end of the time before. */
  sung: readonly SungWord[]
  /** More than one sentence ends with it. Other phrases may stop in the middle of what is said. */
  endsLines: boolean
}

/** Phrases of so many words that are alike so far, told apart by their next word if their sentence has one. */
function splitByNextWord(words: readonly SungWord[], starts: readonly SungWord[], length: number) {
  const longer = new Map<string, SungWord[]>()
  for (const start of starts) {
    const next = words[start.firstIndex + length]
    if (next?.place === start.place) addToList(longer, next.text, start)
  }
  return [...longer.values()]
}

function withoutOverlaps(starts: readonly SungWord[], length: number) {
  let end = 0
  return starts.filter(({ firstIndex }) => {
    if (firstIndex < end) return false
    end = firstIndex + length
    return true
  })
}

/**
 * A phrase that's only ever sung as part of a longer one says nothing of its own. Looking one word further on each side
 * is enough: whatever lies between the two is sung as often as they are, and in the same places.
 */
function withoutParts(phrases: readonly RepeatedPhrase[]) {
  const counts = new Map(phrases.map(({ text, sung }) => [text, sung.length]))
  const parts = new Set(
    phrases.flatMap(({ text, sung }) =>
      [text.slice(text.indexOf(' ') + 1), text.slice(0, text.lastIndexOf(' '))].filter(
        (part) => counts.get(part) === sung.length,
      ),
    ),
  )
  return phrases.filter(({ text }) => !parts.has(text))
}

/**
 * The phrases that are sung twice or more. It only follows what has come twice so far, word by word, which leaves little
 * to look at in a library of thousands.
 */
export function findRepeatedPhrases(words: readonly SungWord[]) {
  const phrases: RepeatedPhrase[] = []
  let alike: (readonly SungWord[])[] = [words]
  for (let length = 1; length <= MAX_PHRASE_WORDS; length++) {
    alike = alike
      .flatMap((starts) => splitByNextWord(words, starts, length - 1))
      .filter((starts) => starts.length > 1)
    if (length < MIN_PHRASE_WORDS) continue
    for (const starts of alike) {
      const sung = withoutOverlaps(starts, length)
      const first = sung[0]?.firstIndex ?? 0
      const phrase = words.slice(first, first + length)
      const last = sung.filter(({ firstIndex, place }) => words[firstIndex + length]?.place !== place)
      if (sung.length > 1) {
        phrases.push({
          text: phrase.map(({ text }) => text).join(' '),
          written: phrase.map(({ written }) => written).join(' '),
          sung,
          endsLines: last.length > 1,
        })
      }
    }
  }
  return withoutParts(phrases)
}
