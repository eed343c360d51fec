import { addToList } from '../shared/addToList.ts'
import { wordsOf } from '../shared/words.ts'
import { tokenizeLyrics } from './compareLyrics.ts'
import { FUNCTION_WORDS } from './functionWords.ts'

const MAX_LINE_WORDS = 10
/** Different words in a line that say something. */
const MIN_CONTENT_WORDS = 3
/** Fewer timed lines than this were cut by the speech model's breath, not by the song's. */
const MIN_SEGMENTS = 3

export interface LineMatching {
  /** Shorter lines stand in any song. */
  minLineWords: number
  /** How alike two lines must be to count as the same. */
  lineMatch: number
  /** How much a hook counts, where another line counts 1. */
  hookWeight: number
}

export const DEFAULT_LINE_MATCHING: LineMatching = { minLineWords: 4, lineMatch: 0.75, hookWeight: 2 }

export interface PreparedLine {
  text: string
  tokens: readonly string[]
  /** How often it is sung, give or take a word. */
  repeats: number
}

export interface PreparedLines {
  /** Each different line once. */
  lines: readonly PreparedLine[]
  /** The words of all lines, repeated ones too. */
  stream: readonly string[]
  /** Where in the stream two words of one line stand next to each other. */
  pairs: ReadonlyMap<string, readonly number[]>
}

/** How much of one text is sung in another. */
export interface LineScore {
  score: number
  matches: number
  hookMatches: number
}

/** How much of the shorter text is sung in the longer one. */
export interface LineMatchScore extends LineScore {
  best: { line: string; match: string; similarity: number } | null
}

const NO_MATCH: LineMatchScore = { score: 0, matches: 0, hookMatches: 0, best: null }

function splitLyricLines(text: string, segmentTexts: readonly string[] | null) {
  const isTimed = segmentTexts && segmentTexts.length >= MIN_SEGMENTS
  const pieces = text.includes('\n') ? text.split('\n') : isTimed ? segmentTexts : text.split(/[.!?;:,]+\s*/)
  return pieces.flatMap((piece) => {
    const words = wordsOf(piece)
    return Array.from({ length: Math.ceil(words.length / MAX_LINE_WORDS) }, (_, line) =>
      words.slice(line * MAX_LINE_WORDS, (line + 1) * MAX_LINE_WORDS).join(' '),
    )
  })
}

const pairsOf = (tokens: readonly string[]) =>
  tokens.slice(1).map((token, index) => `${tokens[index]} ${token}`)

/** How many words of one stand in the other in the same order. */
export function sharedInOrder<Word>(a: ArrayLike<Word>, b: ArrayLike<Word>) {
  const row = new Uint32Array(b.length)
  for (let line = 0; line < a.length; line++) {
    let diagonal = 0
    let left = 0
    for (let column = 0; column < b.length; column++) {
      const above = row[column] ?? 0
      left = a[line] === b[column] ? diagonal + 1 : Math.max(above, left)
      row[column] = left
      diagonal = above
    }
  }
  return row.at(-1) ?? 0
}

/** From 0 to 1. One wrong word in a line of four makes 0.75. */
const lineSimilarity = (a: readonly string[], b: readonly string[]) =>
  (2 * sharedInOrder(a, b)) / (a.length + b.length)

/** The lines of a text that can tell its song, ready to be compared with thousands of others. */
export function prepareLines(
  text: string | null,
  segmentTexts: readonly string[] | null,
  { minLineWords, lineMatch }: LineMatching = DEFAULT_LINE_MATCHING,
): PreparedLines {
  const lines: PreparedLine[] = []
  const linesByPair = new Map<string, PreparedLine[]>()
  const stream: string[] = []
  const pairs = new Map<string, number[]>()
  for (const line of splitLyricLines(text ?? '', segmentTexts)) {
    const tokens = tokenizeLyrics(line)
    const content = new Set(tokens.filter((token) => !FUNCTION_WORDS.has(token)))
    if (tokens.length < minLineWords || content.size < MIN_CONTENT_WORDS) continue

    const linePairs = pairsOf(tokens)
    for (const [index, pair] of linePairs.entries()) addToList(pairs, pair, stream.length + index)
    stream.push(...tokens)

    // Lines that are the same share two words in a row, whichever word is wrong.
    const related = new Set(linePairs.flatMap((pair) => linesByPair.get(pair) ?? []))
    const same = [...related].find((known) => lineSimilarity(known.tokens, tokens) >= lineMatch)
    if (same) {
      same.repeats++
      continue
    }
    const added = { text: line, tokens, repeats: 1 }
    lines.push(added)
    for (const pair of linePairs) addToList(linesByPair, pair, added)
  }
  return { lines, stream, pairs }
}

/** Where a line is sung best in another text, and how often it's sung there. */
function findLine(tokens: readonly string[], { stream, pairs }: PreparedLines, lineMatch: number) {
  const starts = new Set(
    pairsOf(tokens).flatMap((pair, index) => (pairs.get(pair) ?? []).map((at) => Math.max(0, at - index))),
  )
  const found = { similarity: 0, match: '', occurrences: 0 }
  let next = 0
  for (const start of [...starts].sort((one, other) => one - other)) {
    // A word more on each side, for one that was dropped or added.
    const stretch = stream.slice(Math.max(0, start - 1), start + tokens.length + 1)
    const similarity = sharedInOrder(tokens, stretch) / tokens.length
    if (similarity >= lineMatch && start >= next) {
      found.occurrences++
      next = start + tokens.length
    }
    if (similarity > found.similarity) {
      found.similarity = similarity
      found.match = stretch.join(' ')
    }
  }
  return found
}

function sharesPair(a: PreparedLines, b: PreparedLines) {
  const [fewer, more] = a.pairs.size <= b.pairs.size ? [a.pairs, b.pairs] : [b.pairs, a.pairs]
  for (const pair of fewer.keys()) if (more.has(pair)) return true
  return false
}

/** How a line was found in another text: once, more than once, or not at all. */
export type TimesFound = 'once' | 'again' | null

export const isHook = ({ repeats }: PreparedLine, found: TimesFound) => repeats > 1 || found === 'again'

/** What it means for two texts how each line of one was found in the other. */
export function scoreLines(
  lines: readonly PreparedLine[],
  find: (line: PreparedLine) => TimesFound,
  hookWeight: number,
): LineScore {
  const score = { score: 0, matches: 0, hookMatches: 0 }
  let weightOfAll = 0
  let weightOfMatches = 0
  for (const line of lines) {
    const found = find(line)
    const isOneHook = isHook(line, found)
    const weight = isOneHook ? hookWeight : 1
    weightOfAll += weight
    if (!found) continue
    weightOfMatches += weight
    score.matches++
    if (isOneHook) score.hookMatches++
  }
  score.score = weightOfMatches / weightOfAll
  return score
}

/** Looks for each line of the text with fewer lines in the other; of two with as many, for those of the first. */
export function compareLines(
  a: PreparedLines,
  b: PreparedLines,
  { lineMatch, hookWeight }: LineMatching = DEFAULT_LINE_MATCHING,
): LineMatchScore {
  const [shorter, longer] = a.lines.length <= b.lines.length ? [a, b] : [b, a]
  if (!sharesPair(shorter, longer)) return NO_MATCH
  let best: LineMatchScore['best'] = null
  const score = scoreLines(
    shorter.lines,
    ({ text, tokens }) => {
      const { similarity, match, occurrences } = findLine(tokens, longer, lineMatch)
      if (similarity > (best?.similarity ?? 0)) best = { line: text, match, similarity }
      if (similarity < lineMatch) return null
      return occurrences > 1 ? 'again' : 'once'
    },
    hookWeight,
  )
  return { ...score, best }
}
