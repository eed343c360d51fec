import { isSung } from '../shared/contentStyles.ts'
import type { SpeechKind } from '../shared/transcript.ts'
import { contentFamilyCount } from './contentFamilies.ts'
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

export interface TranscriptQuality {
  speechKind: SpeechKind
  /** The share of lines that were there before. */
  repetitionRatio: number
  wordsPerMinute: number
  lineCount: number
  uniqueLineCount: number
}

export interface HeardText {
  text: string
  /** How much sound the text covers; 0 for words that come from none. */
  sampleSeconds: number
  backgroundVoice?: boolean | undefined
  contentStyle?: string | null | undefined
}

const wordsIn = (text: string) => text.split(/\s+/).filter(Boolean)

export const wordsPerMinute = (text: string, sampleSeconds: number) =>
  wordsIn(text).length / (Math.max(sampleSeconds, 1) / 60)

export const isNumericToken = (word: string) => /^[.,!?;:]*[0-9]+[.,!?;:]*$/.test(word)

function isNumberLoop(text: string, lineCount: number) {
  const words = wordsIn(text)
  const numbers = words.filter(isNumericToken)
  return lineCount >= NUMERIC_LOOP_MIN_LINES && numbers.length / words.length >= NUMERIC_LOOP_WORD_THRESHOLD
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
  const measures = {
    repetitionRatio: (lineCount - uniqueLineCount) / lineCount,
    wordsPerMinute: wordsPerMinute(heard.text, heard.sampleSeconds),
    lineCount,
    uniqueLineCount,
  }
  return { speechKind: speechKindOf(heard, measures), ...measures }
}

function speechKindOf(
  { text, sampleSeconds, backgroundVoice, contentStyle }: HeardText,
  measures: Omit<TranscriptQuality, 'speechKind'>,
): SpeechKind {
  const isLoop =
    measures.repetitionRatio >= HALLUCINATION_REPETITION_THRESHOLD &&
    measures.lineCount >= HALLUCINATION_MIN_LINES &&
    contentFamilyCount(text) <= HALLUCINATION_MAX_UNIQUE_LINES
  if (isLoop || isNumberLoop(text, measures.lineCount)) return 'hallucinated'

  const isSparse =
    sampleSeconds > COVERAGE_MIN_SECONDS &&
    wordsIn(text).length / sampleSeconds < COVERAGE_MIN_WORDS_PER_SECOND
  const isMostlyMusic = backgroundVoice || contentStyle === 'Guitar' || contentStyle === 'Instrumental'
  if (isSparse || (isMostlyMusic && measures.wordsPerMinute < BACKGROUND_WPM_THRESHOLD)) return 'background'

  return isSung(contentStyle) ? 'lyrics' : 'speech'
}

/** No title can be made from words like these. */
export const shouldSkipTitleFromTranscript = (kind: SpeechKind) =>
  kind === 'hallucinated' || kind === 'background' || kind === 'empty'

/** Transcripts without a kind are older than the verdicts. */
export const isTranscriptTrusted = (kind: SpeechKind | null) =>
  kind === null || !shouldSkipTitleFromTranscript(kind)
