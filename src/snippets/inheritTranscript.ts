import { withoutBlankEnds } from '../shared/rowsWithoutWords.ts'
import { threeDecimals } from '../shared/threeDecimals.ts'
import type { TimedWord, TranscriptSegment } from '../shared/transcript.ts'

/**
 * The parent's words for a range, timed from the clip's own start. What was already under way when the range opens
 * stays behind; a word that the end cuts through is heard and stays.
 */
export function inheritTranscript(
  parentSegments: readonly TranscriptSegment[] | null | undefined,
  parentWords: readonly TimedWord[] | null | undefined,
  start: number,
  end: number,
) {
  const startsInside = (seconds: number) => seconds >= start && seconds < end
  const shifted = (seconds: number) => Math.max(0, threeDecimals(seconds - start))

  const heard = (parentSegments ?? []).filter(({ t }) => startsInside(t))
  const segments = withoutBlankEnds(heard).map(
    ({ t, text, marks, chords, chordMarks }): TranscriptSegment => ({
      t: shifted(t),
      text,
      ...(marks?.length && { marks }),
      ...(chords && { chords, ...(chordMarks?.length && { chordMarks }) }),
    }),
  )
  const words = (parentWords ?? [])
    .filter((word) => startsInside(word.start))
    .map((word) => ({
      text: word.text,
      start: shifted(word.start),
      end: shifted(Math.min(word.end, end)),
    }))
  return { segments, text: segments.map(({ text }) => text).join('\n'), words: words.length ? words : null }
}
