import { WHISPER_ARTIFACT } from '../grouping/compareLyrics.ts'
import type { TranscriptSegment } from '../shared/transcript.ts'
import { bareWords } from '../transcription/plainWords.ts'

/** Where something is sung. */
export interface Place {
  /** Its number among the lines or, for a word, among the sentences: no phrase runs from one into the next. */
  place: number
  /** The number of its first word in the whole text. */
  firstIndex: number
  /** Null when nobody knows. */
  seconds: number | null
}

export interface SungWord extends Place {
  text: string
  /** `text` as it was written, if it has a spelling of its own. */
  written: string
}

export interface SungLine extends Place {
  /** As it was written. */
  display: string
  words: readonly string[]
}

const SENTENCE_END = /(?<=[.!?…])\s+/

/** With a capital after its first letter, as "MTV" and "O'Brien's" have one. */
export const hasOwnSpelling = (word: string) => /\p{L}.*\p{Lu}/u.test(word)

const comparableWords = (text: string) =>
  bareWords(
    text
      .normalize('NFKC')
      .replace(/[‘’ʼ′]/g, "'")
      .replace(WHISPER_ARTIFACT, ' '),
  )

/** A text as far as it matters for telling whether it's sung again. No word is left out: many a refrain is common words. */
export const normalizeForRepetition = (text: string) => comparableWords(text).join(' ').toLowerCase()

/** The words of a transcript in the order they are sung, line by line and as one stream. */
export function readSungWords(text: string, segments: readonly TranscriptSegment[]) {
  const written = text
    .split('\n')
    .map((line) => ({
      display: line.trim(),
      sentences: line
        .split(SENTENCE_END)
        .map(comparableWords)
        .filter((words) => words.length > 0),
    }))
    .filter(({ sentences }) => sentences.length > 0)
  const timed = segments.filter(({ text }) => text.trim())
  // With a line more or less, nobody knows which time is whose.
  const isTimed = timed.length === written.length
  const lines: SungLine[] = []
  const words: SungWord[] = []
  let sentence = 0
  for (const [place, { display, sentences }] of written.entries()) {
    const seconds = isTimed ? (timed[place]?.t ?? null) : null
    const firstIndex = words.length
    for (const sentenceWords of sentences) {
      for (const word of sentenceWords) {
        const text = word.toLowerCase()
        const written = hasOwnSpelling(word) ? word : text
        words.push({ place: sentence, firstIndex: words.length, seconds, text, written })
      }
      sentence++
    }
    lines.push({
      place,
      firstIndex,
      seconds,
      display,
      words: words.slice(firstIndex).map(({ text }) => text),
    })
  }
  return { lines, words }
}
