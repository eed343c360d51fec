import { alignLines } from '../shared/alignLines.ts'
import { hasWords, putRowsBack } from '../shared/rowsWithoutWords.ts'
import type { TranscriptSegment } from '../shared/transcript.ts'

type Words = readonly TranscriptSegment[]

/** Chords and styles never travel. */
const hasChordsOrStyles = ({ chords, marks, chordMarks }: TranscriptSegment) =>
  Boolean(chords || marks || chordMarks)

export const haveChordsOrStyles = (words: Words) => words.some(hasChordsOrStyles)

const textsOf = (lines: Words) => lines.map(({ text }) => text)

/** What the user wrote on the phone, which shows no chords and may leave out the blank lines. Empty words stay empty. */
function withRowsBack(old: Words, words: Words) {
  const blankLines = words.every(hasWords)
  const isLeftOut = (line: TranscriptSegment) => !hasWords(line) && (blankLines || hasChordsOrStyles(line))
  if (!words.some(hasWords) || !old.some(isLeftOut)) return words
  const sources = alignLines(textsOf(words.filter(hasWords)), textsOf(old.filter(hasWords)))
  return putRowsBack(words, old, sources, { blankLines })
}

/**
 * New words with the chords and styles of those they replace: each goes to the line that reads the same, wherever that
 * stands now. `lost` are the old lines with such for which there's none.
 */
export function carryChords(old: Words, words: Words, { areUsers = false } = {}) {
  const lines = areUsers ? withRowsBack(old, words) : words
  if (!haveChordsOrStyles(old)) return { segments: lines, lost: [] }
  const isSame = lines.map((line) => old.map(({ text }) => Number(text === line.text && hasWords(line))))
  const sources = alignLines(textsOf(lines), textsOf(old), isSame)
  for (const [at, line] of lines.entries()) {
    if (sources[at] !== -1 || !hasWords(line)) continue
    sources[at] = old.findIndex(({ text }, source) => text === line.text && !sources.includes(source))
  }
  const isThere = (line: TranscriptSegment, source: number) =>
    hasWords(line) ? sources.includes(source) : lines.some(({ chords }) => chords === line.chords)
  return {
    segments: lines.map((line, at) => ({ ...old[sources[at] ?? -1], ...line })),
    lost: old.filter((line, source) => hasChordsOrStyles(line) && !isThere(line, source)),
  }
}
