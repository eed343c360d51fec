/*
 * Checks the HTML that `styledLineHtml` makes of one line, first for marks alone and then for the
 * options on spaces. A mark covers `start` up to but not including `end`, counted in UTF-16 units.
 * The comparison is exact, so the order of the tags matters too.
 */
import { expect, test } from 'vitest'
import type { TextMark } from '../shared/transcript.ts'
import { styledLineHtml } from './styledLineHtml.ts'

const mark = (style: TextMark['style'], start: number, end: number) => ({ start, end, style })

test.each<[string, string, TextMark[], string]>([
  ['what would be markup', '<"R&B">', [], '&lt;&quot;R&amp;B&quot;&gt;'],
  ['an escaped sign', 'a &amp; b', [], 'a &amp;amp; b'],
  ['spaces nobody asked to keep', ' a  b', [], ' a  b'],
  [
    'styles that overlap',
    'abc',
    [mark('bold', 0, 2), mark('italic', 1, 3)],
    '<b>a</b><b><i>b</i></b><i>c</i>',
  ],
  [
    'all styles at once',
    'a',
    [mark('underline', 0, 1), mark('italic', 0, 1), mark('bold', 0, 1)],
    '<b><i><u>a</u></i></b>',
  ],
  ['a later mark', 'ab', [mark('bold', 0, 2), mark('regular', 0, 1)], 'a<b>b</b>'],
  ['an emoji marked by its second half', '😀a', [mark('bold', 1, 2)], '😀a'],
  ['an emoji marked whole', '😀a', [mark('bold', 0, 2)], '<b>😀</b>a'],
  ['a word after a tab', '\tab', [mark('bold', 1, 2)], '    <b>a</b>b'],
])('%s', (_what, text, marks, html) => {
  expect(styledLineHtml(text, marks)).toBe(html)
})

// With `runs` the leading space and both of the pair are held, while the lone one before c stays
// plain. `baseBold` covers "Am " until the regular mark begins at 3.
test('only the spaces that Notes would drop are held, and all of them for chords', () => {
  const words = styledLineHtml(' a  b c', [mark('bold', 1, 2)], { keepSpaces: 'runs' })
  expect(words).toBe('&nbsp;<b>a</b>&nbsp;&nbsp;b c')
  const chords = styledLineHtml('Am G', [mark('regular', 3, 4)], { baseBold: true, keepSpaces: 'all' })
  expect(chords).toBe('<b>Am&nbsp;</b>G')
})
