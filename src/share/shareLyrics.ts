import { capChars } from '../shared/cutText.ts'
import { hasMachineTimes } from '../shared/machineTimes.ts'
import { shiftMarks } from '../shared/textMarks.ts'
import type { TranscriptSegment } from '../shared/transcript.ts'
import type { TrimWindow } from '../shared/trimWindow.ts'
import { encryptJson } from './shareCrypto.ts'

/** The words that go with shared sound, timed from its start. */
export interface ShareLyrics {
  lines: TranscriptSegment[]
}

const SHARE_LYRICS_MAX_LINES = 400
const SHARE_LYRICS_MAX_LINE_CHARS = 200
/** The most that the control plane keeps. */
const SHARE_LYRICS_MAX_ENCODED_CHARS = 65_536

/** Whoever cuts at the first sung note cuts a moment after the line began. */
const LEAD_IN_SECONDS = 1

const hasWords = ({ text, chords }: TranscriptSegment) => Boolean(text.trim() || chords?.trim())

/** The words of a recording, or of the part that is shared. Lines without real times all go, since nobody knows which belong to it. */
export function shareLyricsFromTranscript(
  segments: readonly TranscriptSegment[],
  range: TrimWindow | null,
): ShareLyrics | null {
  const written = segments.filter(hasWords)
  const isTimed = hasMachineTimes(written)
  const part = isTimed ? range : null
  const start = part?.startSeconds ?? 0
  const heard = part
    ? written.filter(({ t }) => t >= start - LEAD_IN_SECONDS && t < part.endSeconds)
    : written
  const lines = heard.map(({ t, text, chords, marks, chordMarks }) => ({
    t: isTimed ? Math.max(0, t - start) : 0,
    text,
    ...(marks?.length && { marks }),
    ...(chords?.trim() && { chords, ...(chordMarks?.length && { chordMarks }) }),
  }))
  return lines.length ? { lines } : null
}

function boundLine(line: TranscriptSegment): TranscriptSegment {
  const before = line.text.length - line.text.trimStart().length
  const text = capChars(line.text.trim(), SHARE_LYRICS_MAX_LINE_CHARS)
  const marks = shiftMarks(line.marks, before, text.length)
  // The blanks before a chord put it over its syllable.
  const chords = capChars(line.chords?.trimEnd() ?? '', SHARE_LYRICS_MAX_LINE_CHARS)
  const chordMarks = shiftMarks(line.chordMarks, 0, chords.length)
  return {
    t: Math.max(0, Math.round(line.t * 10) / 10),
    text,
    ...(marks && { marks }),
    ...(chords.trim() && { chords, ...(chordMarks && { chordMarks }) }),
  }
}

/** Null when there are no words to send. What is too much is cut from the end. */
export function encryptShareLyrics(key: Uint8Array, lyrics: ShareLyrics) {
  let lines = lyrics.lines.map(boundLine).filter(hasWords).slice(0, SHARE_LYRICS_MAX_LINES)
  while (lines.length) {
    const encoded = encryptJson(key, { lines }, 'lyrics')
    if (encoded.length <= SHARE_LYRICS_MAX_ENCODED_CHARS) return encoded
    lines = lines.slice(0, Math.floor(lines.length * 0.9))
  }
  return null
}
