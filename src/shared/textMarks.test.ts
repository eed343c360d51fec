/*
 * Checks that marks of any shape are cut to the line's length or dropped, and that undefined comes
 * back when none is left.
 */
import { expect, test } from 'vitest'
import { normalizeMarks } from './textMarks.ts'

const bold = (start: number, end: number) => ({ start, end, style: 'bold' as const })

// In a line of 8, bold(5, 20) is cut to end at 8, while bold(9, 12) would run from 9 to 8 and is
// dropped.
test.each([
  ['nothing', undefined, 10, undefined],
  ['no marks', [], 10, undefined],
  ['marks that are no list', { start: 0, end: 4, style: 'bold' }, 10, undefined],
  ['one that begins before the line', [bold(-3, 4)], 10, [bold(0, 4)]],
  ['one that ends after it', [bold(5, 20)], 8, [bold(5, 8)]],
  ['one beyond it', [bold(9, 12)], 8, undefined],
  ['an empty one', [bold(3, 3)], 8, undefined],
  [
    'what is no mark beside one that is',
    [null, 'bold', { start: 2.5, end: 4, style: 'bold' }, { start: 0, end: 4, style: 'blink' }, bold(1, 2)],
    8,
    [bold(1, 2)],
  ],
])('%s', (_what, marks, length, fitting) => {
  expect(normalizeMarks(marks, length)).toEqual(fitting)
})
