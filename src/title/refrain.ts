import { addToList } from '../shared/addToList.ts'
import type { SpeechKind, TranscriptSegment } from '../shared/transcript.ts'
import { isNumericToken } from '../transcription/transcriptQuality.ts'
import { FILLER_TOKENS, WEAK_CONTENT_WORDS } from './refrainWords.ts'
import { findRepeatedPhrases } from './repeatedPhrases.ts'
import { type Place, readSungWords, type SungLine } from './sungWords.ts'

/** Stored with the titles that come from here, in place of a model's provider and name. */
export const LOCAL_REFRAIN_PROVIDER = 'local-refrain'
export const REFRAIN_ALGORITHM_VERSION = 'refrain-v1'

export const MIN_RECURRENCE_GROUPS = 2
export const HIGH_CONFIDENCE_SCORE = 5
/** Sung again this much later, it's a chorus. */
export const SPREAD_SECONDS_BONUS_THRESHOLD = 20
const LONGEST_HOOK_WORDS = 8

/** A line or phrase that is sung more than once. */
export interface RefrainCandidate {
  normalizedText: string
  /** As it was first written; a phrase has only its bare words. */
  displayText: string
  wordCount: number
  occurrenceCount: number
  /** How often it comes back after something else. A speech model that is stuck repeats a line in one place. */
  recurrenceGroups: number
  isCompleteLine: boolean
  /** Its last word is where its writer ends a line. */
  endsLines: boolean
  /** Where among all words it's first sung. */
  firstIndex: number
  firstSeconds: number | null
  spreadSeconds: number | null
  /** Minus infinity for what says nothing. */
  score: number
}

export interface RefrainAnalysis {
  algorithmVersion: typeof REFRAIN_ALGORITHM_VERSION
  /** Both the best first. */
  repeatedLines: RefrainCandidate[]
  repeatedPhrases: RefrainCandidate[]
  likelyRefrain: RefrainCandidate | null
  confidence: 'high' | 'medium' | 'low'
}

const isFiller = (word: string) => FILLER_TOKENS.has(word)
const saysSomething = (word: string) => !isFiller(word) && !isNumericToken(word)
const isStrong = (word: string) => saysSomething(word) && !WEAK_CONTENT_WORDS.has(word)
const isMostlyFiller = (words: readonly string[]) => words.filter(isFiller).length * 2 > words.length

function scoreCandidate(words: readonly string[], candidate: Omit<RefrainCandidate, 'score'>) {
  if (!words.some(saysSomething)) return Number.NEGATIVE_INFINITY
  const { wordCount, occurrenceCount, recurrenceGroups, isCompleteLine, spreadSeconds } = candidate
  let score = (recurrenceGroups - 1) * 3
  // Counts for little, or a loop of forty would beat a chorus in two places.
  score += Math.log2(occurrenceCount) * 0.5
  if (isCompleteLine) score += 1
  if (wordCount > LONGEST_HOOK_WORDS) score -= (wordCount - LONGEST_HOOK_WORDS) * 0.75
  else if (wordCount > 1) score += 0.5
  if (spreadSeconds !== null && spreadSeconds > SPREAD_SECONDS_BONUS_THRESHOLD) score += 0.5
  if (isMostlyFiller(words)) score -= 3
  return score
}

type Repeated = Pick<RefrainCandidate, 'normalizedText' | 'displayText' | 'isCompleteLine' | 'endsLines'>

function toCandidate(
  { normalizedText, displayText, isCompleteLine, endsLines }: Repeated,
  sung: readonly Place[],
) {
  const words = normalizedText.split(' ')
  const places = sung.map(({ place }) => place)
  const times = sung.flatMap(({ seconds }) => seconds ?? []).sort((one, other) => one - other)
  const firstSeconds = times[0] ?? null
  const candidate = {
    normalizedText,
    displayText,
    isCompleteLine,
    endsLines,
    wordCount: words.length,
    occurrenceCount: sung.length,
    recurrenceGroups: places.filter((place, index) => place - (places[index - 1] ?? -2) > 1).length,
    firstIndex: sung[0]?.firstIndex ?? 0,
    firstSeconds,
    spreadSeconds: firstSeconds === null ? null : (times.at(-1) ?? 0) - firstSeconds,
  }
  return { ...candidate, score: scoreCandidate(words, candidate) }
}

function findRepeatedLines(lines: readonly SungLine[]) {
  const alike = new Map<string, SungLine[]>()
  for (const line of lines) addToList(alike, line.words.join(' '), line)
  return [...alike]
    .filter(([, sung]) => sung.length > 1)
    .map(([normalizedText, sung]) => {
      const displayText = sung[0]?.display ?? normalizedText
      return toCandidate({ normalizedText, displayText, isCompleteLine: true, endsLines: true }, sung)
    })
}

/** The order never depends on how the candidates were found. */
const bestFirst = (a: RefrainCandidate, b: RefrainCandidate) =>
  // Equal scores may both be minus infinity, which has no difference.
  (a.score === b.score ? 0 : b.score - a.score) ||
  b.recurrenceGroups - a.recurrenceGroups ||
  b.occurrenceCount - a.occurrenceCount ||
  b.wordCount - a.wordCount ||
  a.firstIndex - b.firstIndex ||
  (a.normalizedText < b.normalizedText ? -1 : 1)

function confidenceIn(refrain: RefrainCandidate | undefined, speechKind: SpeechKind | null) {
  if (!refrain) return 'low'
  const words = refrain.normalizedText.split(' ')
  // A hook has to be sung, and to say something.
  const isHook = (speechKind ?? 'lyrics') === 'lyrics' && words.length > 1 && words.some(isStrong)
  return isHook && !isMostlyFiller(words) && refrain.score >= HIGH_CONFIDENCE_SCORE ? 'high' : 'medium'
}

/**
 * Finds the words a song keeps coming back to, which its writer would call it by. What tells them from a speech model
 * that is stuck is not how often they are repeated, but that other words come between.
 */
export function analyzeTranscriptRepetition({
  text,
  segments = [],
  speechKind = null,
}: {
  text: string
  segments?: readonly TranscriptSegment[] | undefined
  speechKind?: SpeechKind | null | undefined
}): RefrainAnalysis {
  const { lines, words } = readSungWords(text, segments)
  const repeatedLines = findRepeatedLines(lines).sort(bestFirst)
  const repeatedPhrases = findRepeatedPhrases(words)
    .map(({ text, written, sung, endsLines }) =>
      toCandidate({ normalizedText: text, displayText: written, isCompleteLine: false, endsLines }, sung),
    )
    .sort(bestFirst)
  const [likelyRefrain] = [...repeatedLines, ...repeatedPhrases]
    .filter(
      ({ recurrenceGroups, score }) => recurrenceGroups >= MIN_RECURRENCE_GROUPS && Number.isFinite(score),
    )
    .sort(bestFirst)
  return {
    algorithmVersion: REFRAIN_ALGORITHM_VERSION,
    repeatedLines,
    repeatedPhrases,
    likelyRefrain: likelyRefrain ?? null,
    confidence: confidenceIn(likelyRefrain, speechKind),
  }
}
