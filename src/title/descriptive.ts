import { cutText } from '../shared/cutText.ts'
import { wordsOf } from '../shared/words.ts'
import { isGenericTitle } from '../voice-memos/memoNames.ts'

export const MIN_TITLE_WORDS = 5
export const MAX_TITLE_WORDS = 12
export const MAX_TITLE_CHARS = 100
/** A long title is cut between two words unless that would leave less than this. */
const MIN_CUT_CHARS = 40

/** A dash that stands on its own is no word. */
const count = (words: readonly string[]) => words.filter((word) => /[\p{L}\p{N}]/u.test(word)).length

export const countTitleWords = (title: string) => count(wordsOf(title))

/**
 * The first words of a long title, up to the end of a sentence or clause where there is one late enough. Where no spaces
 * stand between words, they are short, and a line of a song has more of them: it stays whole.
 */
function cutToWords(title: string) {
  const pieces = title.split(/\s+/)
  if (count(pieces) <= MAX_TITLE_WORDS) return title
  const words = pieces.slice(0, MAX_TITLE_WORDS)
  const clauseEnd = words.findLastIndex(
    (word, index) => index + 1 >= MIN_TITLE_WORDS && /[.!?;:,]$/.test(word),
  )
  const kept = clauseEnd < 0 ? words : words.slice(0, clauseEnd + 1)
  return `${kept.join(' ').replace(/[.,;:]+$/, '')}…`
}

function cutToChars(title: string) {
  if (title.length <= MAX_TITLE_CHARS) return title
  const start = cutText(title, MAX_TITLE_CHARS)
  const space = start.lastIndexOf(' ')
  return (space > MIN_CUT_CHARS ? start.slice(0, space) : start).replace(/[\s,;:—-]+$/, '')
}

/** A title is a label, no sentence; three dots are left as they are. */
const withoutFullStop = (title: string) => title.replace(/(?<!\.)\.$/, '')

/** Nobody chose such a title, and no model should answer with one. */
export function isPlaceholderTitle(title: string) {
  const plain = title
    .trim()
    .replace(/^["'“‘]+|["'”’.!…]+$/g, '')
    .trim()
  return isGenericTitle(plain) || /^Recording(?:\s+\d+)?$/i.test(plain)
}

/** What a take begins with; null when it has no words, or says no more than a placeholder does. */
export function openingWordsTitle(transcript: string) {
  const words = transcript.replace(/\s+/g, ' ').trim()
  if (countTitleWords(words) === 0) return null
  const title = withoutFullStop(cutToWords(words))
  return isPlaceholderTitle(title) ? null : title
}

/** What a title that says little is filled up with. */
export interface TitleContext {
  /** By `heardPhrase`. */
  heard: string | null
  /** By `titleDate`. */
  date: string | null
}

/** The title with so many words that it tells what is in the take, as far as anything is known. */
export function ensureDescriptiveTitle(title: string, { heard, date }: TitleContext) {
  let described = withoutFullStop(cutToWords(title.trim()))
  const isShort = () => countTitleWords(described) < MIN_TITLE_WORDS
  // In brackets, or it would read as the take's own words.
  if (heard && isShort()) described += ` (${heard})`
  if (date && isShort()) described += ` — ${date}`
  return cutToChars(described)
}
