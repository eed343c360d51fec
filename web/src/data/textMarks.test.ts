/*
 * Checks the way from marks to styles and back. Marks aren't compared directly, as different marks
 * can give the same styles: the rebuilt ones must only lead to equal styles and come in a fixed
 * order.
 */
import { expect, test } from 'vitest'
import { charStyles } from '#shared/textMarks.ts'
import type { TextMark } from '#shared/transcript.ts'
import { marksFromCharStyles, styledRuns } from './textMarks.ts'

const mark = (style: TextMark['style'], start: number, end: number) => ({ start, end, style })
const plain = { bold: false, italic: false, underline: false }

test('a line falls into runs of one style', () => {
  expect(styledRuns('', [mark('bold', 0, 2)])).toEqual([])
  // The later mark wins where two overlap, so "c" is regular again. A mark may reach past the end
  // of the line.
  expect(styledRuns('abcd', [mark('bold', 1, 3), mark('regular', 2, 9)])).toEqual([
    { ...plain, text: 'a' },
    { ...plain, text: 'b', bold: true },
    { ...plain, text: 'cd' },
  ])
})

test.each([
  ['words', false],
  ['chords', true],
])('styles of %s come back from the marks made of them', (_what, baseBold) => {
  // Out of order, overlapping and starting before 0, as none of this may change the styles that
  // come back.
  const marks = [
    mark('underline', 3, 5),
    mark('bold', 0, 4),
    mark('regular', 2, 3),
    mark('italic', 2, 6),
    mark('bold', -2, 1),
  ]
  const styles = charStyles('A😀m G7', marks, baseBold)
  const rebuilt = marksFromCharStyles(styles, baseBold)
  expect(charStyles('A😀m G7', rebuilt, baseBold)).toEqual(styles)
  // The regular mark at 2 splits bold into 0–2 and 3–4, hence two bold marks. On a bold base the
  // same gap is the only thing to record, as one regular mark.
  expect(rebuilt?.map(({ style }) => style)).toEqual(
    baseBold ? ['regular', 'italic', 'underline'] : ['bold', 'bold', 'italic', 'underline'],
  )
})

test('a line in its own style has no marks', () => {
  expect(marksFromCharStyles(charStyles('Am', undefined, true), true)).toBeUndefined()
  expect(marksFromCharStyles(charStyles('Am', undefined))).toBeUndefined()
})
