import { alignLines } from '../shared/alignLines.ts'
import type { TranscriptSegment } from '../shared/transcript.ts'

type Words = readonly TranscriptSegment[]

/** Chords and styles never travel. */
const hasChordsOrStyles = ({ chords, marks, chordMarks }: TranscriptSegment) =>
  Boolean(chords || marks || chordMarks)

export const haveChordsOrStyles = (words: Words) => words.some(hasChordsOrStyles)

/**
 * New words with the chords and styles of those they replace: each goes to the line that reads the same, wherever that
 * stands now. `areAllThere` unless one finds none.
 */
export function carryChords(old: Words, words: Words) {
  if (!haveChordsOrStyles(old)) return { segments: words, areAllThere: true }
  const textsOf = (lines: Words) => lines.map(({ text }) => text)
  const isSame = words.map(({ text }) => old.map((line) => Number(line.text === text)))
  const sources = alignLines(textsOf(words), textsOf(old), isSame)
  for (const [at, { text }] of words.entries()) {
    if (sources[at] !== -1) continue
    sources[at] = old.findIndex((line, source) => line.text === text && !sources.includes(source))
  }
  return {
    segments: words.map((line, at) => ({ ...old[sources[at] ?? -1], ...line })),
    areAllThere: old.every((line, source) => !hasChordsOrStyles(line) || sources.includes(source)),
  }
}
