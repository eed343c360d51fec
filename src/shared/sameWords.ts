import type { TranscriptSegment } from './transcript.ts'

type Words = readonly TranscriptSegment[]

/** The window shows brackets, and the spaces around them, in one form, so these don't tell words apart. */
const said = ({ text, marks, chords, chordMarks }: TranscriptSegment) => [
  text.replace(/[\s()[\]]+/g, ''),
  marks,
  chords,
  chordMarks,
]

/** Whether two people who look at these read the same, chords and styles included. When it's sung doesn't matter. */
export const sameWords = (a: Words, b: Words) => JSON.stringify(a.map(said)) === JSON.stringify(b.map(said))
