/*
 * Follows words from stored segments to shown lines, on to the editor's lists and back to segments
 * for saving. The cases are plain literals, and most of them turn on brackets, styled ranges and
 * blanks.
 */
import { expect, test } from 'vitest'
import type { TextMark } from '#shared/transcript.ts'
import { apiSegmentsToUi, buildLyricSegments, editorSeed, formatPartAnnotations } from './transcriptEdit.ts'

const bold = (start: number, end: number): TextMark => ({ start, end, style: 'bold' })

test.each([
  ['(guitar  solo) home', '[ guitar solo ] home'],
  ['[Music] and (verse 2]', '[ Music ] and [ verse 2 ]'],
  ['( ) on', ' on'],
  ['(a (b) c)', '(a [ b ] c)'],
])('parts named in "%s"', (line, shown) => {
  expect(formatPartAnnotations(line)).toBe(shown)
  // The brackets it writes match its own pattern again, so a second pass must change nothing.
  expect(formatPartAnnotations(shown)).toBe(shown)
})

test('a marked line shows as it was saved, and marks off the line mark nothing', () => {
  const text = '(guitar solo)'
  // The text has 13 characters, so a mark from 50 to 60 falls away and the line is rewritten like
  // an unstyled one. The chord mark up to 99 is cut to 5, the length of the chord line.
  expect(
    apiSegmentsToUi([
      { t: 1, text, marks: [bold(0, 3)], chords: '  C  ', chordMarks: [bold(0, 99)] },
      { t: 2, text, marks: [bold(50, 60)], chords: '   ', chordMarks: [bold(0, 1)] },
    ]),
  ).toEqual([
    { t: 1, text, marks: [bold(0, 3)], chords: '  C  ', chordMarks: [bold(0, 5)] },
    { t: 2, text: '[ guitar solo ]' },
  ])
})

test('chords stand over the first line of their segment, and a marked segment is one line', () => {
  const segment = { t: 0, text: 'One. Two.', chords: 'C  G' }
  const marked = { ...segment, marks: [bold(0, 3)] }
  const blank = { t: 5, text: ' ' }
  expect(editorSeed([segment, marked, blank], true)).toEqual({
    lines: ['One.', 'Two.', 'One. Two.'],
    lineMarks: [undefined, undefined, [bold(0, 3)]],
    chords: ['C  G', '', 'C  G'],
    chordMarks: [undefined, undefined, undefined],
  })
  expect(editorSeed([segment, blank], false).lines).toEqual(['One. Two.', ' '])
})

test('edited lines stand as they were written and take the times by position, of which blank ones use up none', () => {
  const existing = [
    { t: 3, text: 'x' },
    { t: 3, text: '' },
    { t: 7, text: 'y' },
  ]
  const lines = ['  word ', '  ', 'b', 'c']
  const chordRows = ['  C   G  ', 'Am', '   ']
  // Only segments with words lend a time, here 3 and 7. The blank line repeats the 3 before it,
  // "b" takes 7, and "c" finds none left and takes the last again.
  expect(buildLyricSegments(lines, chordRows, existing, [[bold(2, 6)]], [[bold(2, 3)]])).toEqual([
    { t: 3, text: '  word', marks: [bold(2, 6)], chords: '  C   G  ', chordMarks: [bold(2, 3)] },
    { t: 3, text: '', chords: 'Am' },
    { t: 7, text: 'b' },
    { t: 7, text: 'c' },
  ])
  // Without stored times, the count of worded lines so far serves as the time.
  expect(buildLyricSegments(['', ...lines, ' '], [], []).map(({ t }) => t)).toEqual([0, 0, 1, 2])
  expect(buildLyricSegments([' ', '', ' '], ['', 'C'], existing)).toEqual([{ t: 0, text: '', chords: 'C' }])
  expect(buildLyricSegments([' ', ''], [' '], existing)).toEqual([])
})
