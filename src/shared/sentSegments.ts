import { numberFrom } from './sentNumber.ts'
import { normalizeMarks } from './textMarks.ts'
import type { TranscriptSegment } from './transcript.ts'

/** One line of words as somebody sent it; null for what is none. */
export function parseSegment(value: unknown): TranscriptSegment | null {
  const { t, text, marks, chords, chordMarks } = (value ?? {}) as Record<string, unknown>
  const seconds = numberFrom(t)
  if (!Number.isFinite(seconds) || typeof text !== 'string') return null
  const styles = normalizeMarks(marks, text.length)
  const segment = { t: seconds, text, ...(styles && { marks: styles }) }
  // The blanks before a chord put it over its syllable.
  if (typeof chords !== 'string' || !chords.trim()) return segment
  const chordStyles = normalizeMarks(chordMarks, chords.length)
  return { ...segment, chords, ...(chordStyles && { chordMarks: chordStyles }) }
}

/** The `segments` of a request's body, or null when one of them is no line of words. An empty list clears the words. */
export function parseTranscriptSegments(body: unknown): TranscriptSegment[] | null {
  const { segments } = (body ?? {}) as Record<string, unknown>
  if (!Array.isArray(segments)) return null
  const parsed = segments.map(parseSegment)
  return parsed.every((segment) => segment !== null) ? parsed : null
}
