import { expect, test } from 'vitest'
import type { TextMark } from '#shared/transcript.ts'
import {
  apiSegmentsToUi,
  buildLyricSegments,
  editorSeed,
  formatPartAnnotations,
  splitLyricLines,
} from './transcriptEdit.ts'

const bold = (start: number, end: number): TextMark => ({ start, end, style: 'bold' })

test.each([
  ['(guitar  solo) home', '[ guitar solo ] home'],
  ['[Music] and (verse 2]', '[ Music ] and [ verse 2 ]'],
  ['( ) on', ' on'],
  ['(a (b) c)', '(a [ b ] c)'],
])('parts named in "%s"', (line, shown) => {
  expect(formatPartAnnotations(line)).toBe(shown)
  expect(formatPartAnnotations(shown)).toBe(shown)
})

test('a marked line shows as it was saved, and marks off the line mark nothing', () => {
  const text = '(guitar solo)'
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

/** 64 characters, the most a sentence may have and stay whole. */
const long = `${'a'.repeat(30)}, ${'b'.repeat(20)},c ${'d'.repeat(9)}`

test.each([
  [' \n ', []],
  ['Hello\nthere.  How are you? wait...what', ['Hello there.', 'How are you?', 'wait...what']],
  [long, [long]],
  [`${long}e`, ['a'.repeat(30).concat(','), `${'b'.repeat(20)},c ${'d'.repeat(9)}e`]],
])('"%s" as lines', (text, lines) => {
  expect(splitLyricLines(text)).toEqual(lines)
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

test('edited lines take the times by position, and blank ones go with their chords', () => {
  const existing = [
    { t: 3, text: 'x' },
    { t: 7, text: 'y' },
  ]
  const lines = ['  word ', '  ', 'b', 'c']
  const chordRows = ['  C   G  ', 'Am', '   ']
  expect(buildLyricSegments(lines, chordRows, existing, [[bold(2, 6)]], [[bold(2, 3)]])).toEqual([
    { t: 3, text: 'word', marks: [bold(0, 4)], chords: '  C   G  ', chordMarks: [bold(2, 3)] },
    { t: 7, text: 'b' },
    { t: 7, text: 'c' },
  ])
  expect(buildLyricSegments(lines, [], []).map(({ t }) => t)).toEqual([0, 1, 2])
})
