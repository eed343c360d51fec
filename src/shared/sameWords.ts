import type { TranscriptSegment } from './transcript.ts'

type Words = readonly TranscriptSegment[]

/** Windows of earlier versions show brackets, and the spaces around them, in one form, so these don't tell words apart. */
const withoutBrackets = (text: string) => text.replace(/\s*[()[\]]\s*/g, '|')

const said = ({ text, marks, chords, chordMarks }: TranscriptSegment) => [
  withoutBrackets(text),
  marks,
  chords,
  chordMarks,
]

/** Whether two people who look at these read the same, chords and styles included. When it's sung doesn't matter. */
export const sameWords = (a: Words, b: Words) => JSON.stringify(a.map(said)) === JSON.stringify(b.map(said))

const lettersOf = (text: string) => text.replace(/[\s()[\]]+/g, '')

/** Whether the words alone are the same, without chords and styles, however the lines are cut. */
export const sameText = (a: Words, b: Words) => {
  const letters = (words: Words) => words.map(({ text }) => lettersOf(text)).join('')
  return letters(a) === letters(b)
}
