import { threeDecimals } from '../shared/threeDecimals.ts'
import type { TranscriptSegment } from '../shared/transcript.ts'
import { textLines } from './textLines.ts'

export const segmentAt = (seconds: number, text: string): TranscriptSegment => ({
  t: threeDecimals(seconds),
  text,
})

/** After the end of a sentence, and at a dash that stands on its own. */
const SENTENCE_BREAK = /(?<=[.!?…])\s|(?<=\s)[—–-](?=\s)/g

/** Spreads text without times evenly over the sound it came from: by its lines or, if it has one, its sentences. */
export function buildTranscriptSegments(text: string, sampleStartSeconds: number, sampleSeconds: number) {
  const lines = textLines(text)
  const chunks =
    lines.length > 1 ? lines : lines.flatMap((line) => textLines(line.replace(SENTENCE_BREAK, '\n')))
  const step = Math.max(0.5, sampleSeconds) / chunks.length
  return chunks.map((chunk, index) => segmentAt(sampleStartSeconds + index * step, chunk))
}

/** The times a speech model gave, or made-up ones for text that came without. */
export const resolveTranscriptSegments = (transcript: {
  text: string
  sampleStartSeconds: number
  sampleSeconds: number
  whisperSegments?: TranscriptSegment[]
}) =>
  transcript.whisperSegments?.length
    ? transcript.whisperSegments
    : buildTranscriptSegments(transcript.text, transcript.sampleStartSeconds, transcript.sampleSeconds)
