import { plainWords } from '../transcription/plainWords.ts'
import type { RefrainCandidate } from './refrain.ts'
import { DANGLING_WORDS, LEADING_INTERJECTIONS } from './refrainWords.ts'
import { cleanTitle } from './reply.ts'

const MAX_REFRAIN_TITLE_WORDS = 7

/** A dash or a note sign at the edge of a title is as idle as the words that only lead into it or on from it. */
function isIdle(word: string, idleWords: ReadonlySet<string>) {
  const plain = plainWords(word).join(' ')
  return plain === '' || idleWords.has(plain)
}

/** With its first letter as a capital, behind whatever quote or bracket. */
const capitalized = (word: string) =>
  word.toLowerCase().replace(/^[^\p{L}\p{N}]*\p{L}/u, (start) => start.toUpperCase())

export function refrainToTitle({ displayText }: Pick<RefrainCandidate, 'displayText'>) {
  const words = displayText.trim().split(/\s+/)
  const first = words.findIndex((word) => !isIdle(word, LEADING_INTERJECTIONS))
  const title = words.slice(first).slice(0, MAX_REFRAIN_TITLE_WORDS)
  const last = title.findLastIndex((word) => !isIdle(word, DANGLING_WORDS))
  return cleanTitle(
    title
      .slice(0, Math.max(last, 0) + 1)
      .map(capitalized)
      .join(' '),
  )
}
