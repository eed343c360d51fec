import { spaceWords } from '../shared/words.ts'

/** Fewer characters than this are no lyrics to compare. */
export const MIN_LYRIC_CHARS = 24

/** What speech models make up where nobody sings. For replacing only: `test` would go on from its last find. */
export const WHISPER_ARTIFACT =
  /\b(thank you for watching|subscribe|like and subscribe|music playing|applause)\b/gi

/** One phrase over and over, its spaces left out. */
const REPEATED_PHRASE = /^(.{4,})\1+$/

export interface PreparedLyrics {
  /** There is enough text to compare. */
  usable: boolean
  tokens: readonly string[]
  distinctWords: number
  termFrequency: ReadonlyMap<string, number>
  /** The length of `termFrequency` as a vector, squared. */
  squaredLength: number
}

/** How alike two texts are, each from 0 to 1. */
export interface LyricComparison {
  score: number
  /** By the phrases they share. */
  jaccard: number
  /** By how often they use each word. */
  cosine: number
}

const NOTHING_ALIKE: LyricComparison = { score: 0, jaccard: 0, cosine: 0 }

/** The bare words. Models like to give a phrase twice, which counts once. */
export function normalizeTranscript(text: string) {
  const words = text
    .toLowerCase()
    .replace(WHISPER_ARTIFACT, ' ')
    .replace(/[^\p{L}\p{M}\p{N}\s']/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  if (!REPEATED_PHRASE.test(words.replaceAll(' ', ''))) return words
  const half = words.slice(0, Math.floor(words.length / 2)).trim()
  return half.length >= MIN_LYRIC_CHARS / 2 ? half : words
}

/** Single letters say nothing, a single sign may well be a word. */
const isToken = (word: string) => word.length > 1 || /\p{Script=Han}/u.test(word)

export const tokenizeLyrics = (text: string) => normalizeTranscript(text).split(' ').filter(isToken)

/** Every three words in a row. */
function shinglesOf(tokens: readonly string[]) {
  const starts = tokens.length > 2 ? tokens.slice(2).keys() : [0]
  return new Set(Array.from(starts, (start) => tokens.slice(start, start + 3).join(' ')))
}

export function hasUsableLyrics(text: string | null) {
  const all = text ?? ''
  // Whole libraries are asked, and mostly the beginning tells: so much is enough even if it's one phrase given twice.
  const isLong = normalizeTranscript(all.slice(0, 200)).length >= 4 * MIN_LYRIC_CHARS
  return isLong || normalizeTranscript(all).length >= MIN_LYRIC_CHARS
}

/** What a comparison needs to know of a text. */
export function prepareLyrics(text: string | null): PreparedLyrics {
  const normalized = normalizeTranscript(spaceWords(text ?? ''))
  const tokens = tokenizeLyrics(normalized)
  const termFrequency = new Map<string, number>()
  for (const token of tokens) termFrequency.set(token, (termFrequency.get(token) ?? 0) + 1)
  return {
    usable: normalized.length >= MIN_LYRIC_CHARS,
    tokens,
    distinctWords: termFrequency.size,
    termFrequency,
    squaredLength: [...termFrequency.values()].reduce((sum, count) => sum + count * count, 0),
  }
}

function jaccardSimilarity(a: ReadonlySet<string>, b: ReadonlySet<string>) {
  const [smaller, larger] = a.size <= b.size ? [a, b] : [b, a]
  let shared = 0
  for (const item of smaller) if (larger.has(item)) shared++
  return shared / (a.size + b.size - shared)
}

function cosineSimilarity(a: PreparedLyrics, b: PreparedLyrics) {
  const [smaller, larger] = a.distinctWords <= b.distinctWords ? [a, b] : [b, a]
  let product = 0
  for (const [word, count] of smaller.termFrequency) product += count * (larger.termFrequency.get(word) ?? 0)
  return product / Math.sqrt(a.squaredLength * b.squaredLength)
}

/** For whoever knows how many phrases two texts share. */
export function scoreLyrics(a: PreparedLyrics, b: PreparedLyrics, jaccard: number): LyricComparison {
  const cosine = cosineSimilarity(a, b)
  return { score: 0.6 * jaccard + 0.4 * cosine, jaccard, cosine }
}

export function compareLyrics(a: PreparedLyrics, b: PreparedLyrics): LyricComparison {
  const isComparable = (lyrics: PreparedLyrics) => lyrics.usable && lyrics.tokens.length > 0
  if (!isComparable(a) || !isComparable(b)) return NOTHING_ALIKE
  return scoreLyrics(a, b, jaccardSimilarity(shinglesOf(a.tokens), shinglesOf(b.tokens)))
}
