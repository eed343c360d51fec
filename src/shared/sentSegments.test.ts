/*
 * Sends made-up request bodies through the parser and pins what is kept, corrected or refused.
 * Single lines go through a helper that wraps them in a body and takes the first result, so a
 * refused line shows as undefined.
 */
import { expect, test } from 'vitest'
import { parseTranscriptSegments } from './sentSegments.ts'

const parseOne = (segment: unknown) => parseTranscriptSegments({ segments: [segment] })?.[0]

test.each([
  [12.5, 12.5],
  [' 12.5 ', 12.5],
  ['', 0],
  [null, 0],
  [true, 1],
  ['0x10', undefined],
  ['soon', undefined],
  ['Infinity', undefined],
  [[5], undefined],
  [undefined, undefined],
])('the time %j is read as %j', (t, seconds) => {
  // The text is fine in each row, so the time alone decides.
  expect(parseOne({ t, text: 'Harbour' })?.t).toBe(seconds)
})

test('one bad line refuses the whole body; an empty list is none', () => {
  const good = { t: 0, text: 'Harbour' }
  for (const segments of [undefined, {}, [good, { t: 1, text: 5 }], [good, null], [good, 'words']]) {
    expect(parseTranscriptSegments({ segments })).toBeNull()
  }
  expect(parseTranscriptSegments(null)).toBeNull()
  expect(parseTranscriptSegments({ segments: [] })).toEqual([])
})

test('marks are cut to their line, and what is no mark or unknown is left out', () => {
  const bold = { start: -3, end: 99, style: 'bold' }
  const bad = [{ start: 2.5, end: 3, style: 'bold' }, { start: 0, end: 1, style: 'red' }, null]
  // The guitar is two UTF-16 units long, so 99 is cut to 2.
  expect(parseOne({ t: 0, text: '🎸', marks: [...bad, bold], words: [] })).toEqual({
    t: 0,
    text: '🎸',
    marks: [{ start: 0, end: 2, style: 'bold' }],
  })
  // The blanks before the chord count: its line is 4 long.
  expect(parseOne({ t: 0, text: 'Sea', chords: '  Am', chordMarks: [bold], marks: bad })).toEqual({
    t: 0,
    text: 'Sea',
    chords: '  Am',
    chordMarks: [{ start: 0, end: 4, style: 'bold' }],
  })
  // Blank chords take their marks with them.
  expect(parseOne({ t: 0, text: 'Sea', chords: '   ', chordMarks: [bold] })).toEqual({ t: 0, text: 'Sea' })
})
