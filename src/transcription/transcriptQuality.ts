import { isSung } from '../shared/contentStyles.ts'
import type { SpeechKind } from '../shared/transcript.ts'
import { wordsOf } from '../shared/words.ts'
import { contentFamilyCount } from './lineVariants.ts'
import { normalizedLine, textLines } from './textLines.ts'

export const HALLUCINATION_REPETITION_THRESHOLD = 0.5
export const HALLUCINATION_MAX_UNIQUE_LINES = 4
export const BACKGROUND_WPM_THRESHOLD = 20
export const COVERAGE_MIN_WORDS_PER_SECOND = 0.25
export const COVERAGE_MIN_SECONDS = 30
export const NUMERIC_LOOP_WORD_THRESHOLD = 0.8
export const NUMERIC_LOOP_MIN_LINES = 2
/** Fewer lines than this that say the same are a short song, not a stuck model. */
const HALLUCINATION_MIN_LINES = 4
/** No chorus of more than one line is sung so often in a take that its lines repeat more than this. */
const CHORUS_MAX_REPETITION = 0.75

export interface TranscriptQuality {
  speechKind: SpeechKind
  /** The share of lines that were there before. */
  repetitionRatio: number
  wordsPerMinute: number
  lineCount: number
  uniqueLineCount: number
}

type Measures = Omit<TranscriptQuality, 'speechKind'>

export interface HeardText {
  text: string
  /** How much sound the text covers; 0 for words that come from none. */
  sampleSeconds: number
  backgroundVoice?: boolean | undefined
  contentStyle?: string | null | undefined
}

export const wordsPerMinute = (text: string, sampleSeconds: number) =>
  wordsOf(text).length / (Math.max(sampleSeconds, 1) / 60)

export const isNumericToken = (word: string) => /^[.,!?;:]*[0-9]+[.,!?;:]*$/.test(word)

function isNumberLoop(words: readonly string[], lineCount: number) {
  const numbers = words.filter(isNumericToken)
  return lineCount >= NUMERIC_LOOP_MIN_LINES && numbers.length / words.length >= NUMERIC_LOOP_WORD_THRESHOLD
}

/** How many lines say the same as the line right before, as they do where a speech model is stuck. */
const countStuckLines = (lines: readonly string[]) =>
  lines.filter((line, at) => at > 0 && normalizedLine(line) === normalizedLine(lines[at - 1] ?? '')).length

/** Few lines over and over. A chorus that is sung again has other lines in between. */
function isLoop(text: string, { repetitionRatio, lineCount }: Measures) {
  if (repetitionRatio < HALLUCINATION_REPETITION_THRESHOLD || lineCount < HALLUCINATION_MIN_LINES)
    return false
  const families = contentFamilyCount(text)
  if (families < 2) return true
  const isStuck = repetitionRatio > CHORUS_MAX_REPETITION || countStuckLines(textLines(text)) * 2 > lineCount
  return isStuck && families <= HALLUCINATION_MAX_UNIQUE_LINES
}

/**
 * What a transcript is worth. Judge the text as it was heard: once its repeated lines are collapsed, a loop looks like
 * speech.
 */
export function assessTranscriptQuality(heard: HeardText): TranscriptQuality {
  const lines = textLines(heard.text)
  const lineCount = lines.length
  if (lineCount === 0) {
    return { speechKind: 'empty', repetitionRatio: 0, wordsPerMinute: 0, lineCount: 0, uniqueLineCount: 0 }
  }
  const uniqueLineCount = new Set(lines.map(normalizedLine)).size
  const words = wordsOf(heard.text)
  const measures = {
    repetitionRatio: (lineCount - uniqueLineCount) / lineCount,
    wordsPerMinute: wordsPerMinute(heard.text, heard.sampleSeconds),
    lineCount,
    uniqueLineCount,
  }
  return { speechKind: speechKindOf(heard, words, measures), ...measures }
}

function speechKindOf(
  { text, sampleSeconds, backgroundVoice, contentStyle }: HeardText,
  words: readonly string[],
  measures: Measures,
): SpeechKind {
  if (isLoop(text, measures) || isNumberLoop(words, measures.lineCount)) return 'hallucinated'

  const isSparse =
    sampleSeconds > COVERAGE_MIN_SECONDS && words.length / sampleSeconds < COVERAGE_MIN_WORDS_PER_SECOND
  const isMostlyMusic = backgroundVoice || contentStyle === 'Guitar' || contentStyle === 'Instrumental'
  if (isSparse || (isMostlyMusic && measures.wordsPerMinute < BACKGROUND_WPM_THRESHOLD)) return 'background'

  return isSung(contentStyle) ? 'lyrics' : 'speech'
}

/**
 * Judges words that are stored. Their loops were shortened, and look like speech or a song now: they stay hallucinated
 * where a line still stands twice in a row.
 */
export const judgeStoredWords = ({ speechKind, ...heard }: HeardText & { speechKind: SpeechKind | null }) =>
  speechKind === 'hallucinated' && countStuckLines(textLines(heard.text)) > 0
    ? speechKind
    : assessTranscriptQuality(heard).speechKind

/** No title can be made from words like these. */
export const shouldSkipTitleFromTranscript = (kind: SpeechKind) =>
  kind === 'hallucinated' || kind === 'background' || kind === 'empty'

/** Transcripts without a kind are older than the verdicts. */
export const isTranscriptTrusted = (kind: SpeechKind | null) =>
  kind === null || !shouldSkipTitleFromTranscript(kind)
