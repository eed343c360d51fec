import { plainWords } from '../transcription/plainWords.ts'
import { analyzeTranscriptRepetition, type RefrainCandidate } from './refrain.ts'
import { CUT_OFF_WORDS, DANGLING_WORDS, FOREIGN_WORDS, LEADING_INTERJECTIONS } from './refrainWords.ts'
import { tidyTitle, UNTITLED_SKETCH } from './reply.ts'
import { hasOwnSpelling } from './sungWords.ts'

const MAX_REFRAIN_TITLE_WORDS = 7
const NONE: ReadonlySet<string> = new Set()

const plain = (word: string) => plainWords(word).join(' ')

/** A dash or a note sign at the edge of a title is as idle as the words that only lead into it or on from it. */
const isIdle = (word: string, idleWords: ReadonlySet<string>) =>
  plain(word) === '' || idleWords.has(plain(word))

/** With its first letter as a capital, behind whatever quote or bracket. Of a line in capitals nobody knows the spelling. */
const capitalized = (isInCapitals: boolean) => (word: string) =>
  hasOwnSpelling(word) && !isInCapitals
    ? word
    : word.toLowerCase().replace(/^[^\p{L}\p{N}]*\p{L}/u, (start) => start.toUpperCase())

/**
 * Sung for their sound, these lead in; said for their meaning, in whatever language, they begin the line: "Do you remember",
 * "La luna", "Da ist noch Licht". So do "so" and "now" in "So long", "So ist das Leben" and "Now or never".
 */
const MEANT_AT_START = /^(?:(?:do|la|da|na|um|ha) |now or\b|so (?:long|far|much|many|ist|wie)\b)/i

/** Where the name begins. A word that could be meant is idle before a comma or another idle word, or sung once more. */
function firstMeant(words: readonly string[]) {
  return words.findIndex((word, at) => {
    if (!isIdle(word, LEADING_INTERJECTIONS)) return true
    const [before, next] = [words[at - 1], words[at + 1]]
    const isMeant =
      MEANT_AT_START.test(words.slice(at).join(' ')) && word.toLowerCase() !== before?.toLowerCase()
    return isMeant && next !== undefined && !isIdle(next, LEADING_INTERJECTIONS)
  })
}

export function refrainToTitle({
  displayText,
  endsLines,
}: Pick<RefrainCandidate, 'displayText' | 'endsLines'>) {
  const words = displayText.trim().split(/\s+/)
  const meant = words.slice(firstMeant(words))
  const title = meant.slice(0, MAX_REFRAIN_TITLE_WORDS)
  const lastBefore = (idleWords: ReadonlySet<string>) =>
    title.findLastIndex((word) => !isIdle(word, idleWords))
  const isCutOff =
    lastBefore(CUT_OFF_WORDS) < lastBefore(NONE) && !title.some((word) => FOREIGN_WORDS.has(plain(word)))
  // What fits and ends lines ends where its writer wanted: "I love you" isn't called "I love".
  const isWhole = endsLines && title.length === meant.length && !isCutOff
  const last = lastBefore(isWhole ? NONE : DANGLING_WORDS)
  return tidyTitle(
    title
      .slice(0, Math.max(last, 0) + 1)
      .map(capitalized(words.length > 1 && displayText === displayText.toUpperCase()))
      .join(' ')
      .replace(/[,;:]+$/, ''),
  )
}

/** The name of a song whose refrain is beyond doubt; null for all others. */
export function sureRefrainTitle(words: Parameters<typeof analyzeTranscriptRepetition>[0]) {
  const { confidence, likelyRefrain } = analyzeTranscriptRepetition(words)
  if (confidence !== 'high' || !likelyRefrain) return null
  const title = refrainToTitle(likelyRefrain)
  return title === UNTITLED_SKETCH ? null : title
}
