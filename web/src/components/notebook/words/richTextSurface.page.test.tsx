/*
 * Checks in a browser page how an editable element turns into lines of text with marks and back,
 * and where the caret and the selected word end up. The tests build their own surface in the
 * document and drop it when they finish, so none sees another's nodes. Lines and columns count
 * from 0 throughout.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { MarkedLine } from './richTextSurface.ts'
import { placeCaret, readMarkedLines, selectWord, writeSurface } from './richTextSurface.ts'

/**
 * The surface has to stand in the document: styles are computed, and a selection is taken, only
 * there.
 */
function surfaceWith(html = '') {
  const surface = document.body.appendChild(document.createElement('div'))
  surface.contentEditable = 'true'
  surface.innerHTML = html
  onTestFinished(() => surface.remove())
  return surface
}

// A break right in the surface begins another line, so 'abc<br>' gives two. The last break inside
// a block begins none.
test.each<[string, string, string[]]>([
  ['lines without elements of their own', 'abc<br>def', ['abc', 'def']],
  ['a line break at the very end', 'abc<br>', ['abc', '']],
  ['an empty line between two', '<div>a</div><div><br></div><div>b</div>', ['a', '', 'b']],
  ['a break that only keeps its line open', '<div>a<br></div><div><b><br></b></div>', ['a', '']],
  ['a line in a line', '<div>a<div>b</div></div>c', ['a', 'b', 'c']],
  ['characters that nobody sees', '<div>\u200ba\u200b</div>', ['a']],
  ['nothing', '', []],
])('%s', (_what, html, lines) => {
  expect(readMarkedLines(surfaceWith(html), false).map(({ text }) => text)).toEqual(lines)
})

test('of a whole song only the line that changed is read again', () => {
  const surface = surfaceWith('<div>a<i>b</i></div><div><b>c</b></div>'.repeat(50))
  const before = readMarkedLines(surface, false)
  const read = vi.spyOn(window, 'getComputedStyle')
  onTestFinished(() => read.mockRestore())
  surface.querySelector('b')?.append('!')
  const bold = [{ start: 0, end: 2, style: 'bold' }]
  expect(readMarkedLines(surface, false)).toEqual(before.with(1, { text: 'c!', marks: bold as never }))
  expect(read.mock.calls.length).toBeLessThan(5)
})

test('styles are read as they look, whichever elements they come from', () => {
  const html = '<u>a<i style="font-style: normal">b</i></u><b>c<span style="font-weight: 400">d</span></b>'
  // The order counts here: bold comes before underline although it starts later.
  expect(readMarkedLines(surfaceWith(html), false)).toEqual([
    {
      text: 'abcd',
      marks: [
        { start: 2, end: 3, style: 'bold' },
        { start: 0, end: 2, style: 'underline' },
      ],
    },
  ])
})

test.each([false, true])('what was written is read again, on a bold line too (%s)', (baseBold) => {
  const surface = surfaceWith()
  surface.style.fontWeight = baseBold ? '700' : '400'
  const weight = baseBold ? 'regular' : 'bold'
  // The marks overlap from 2 to 4, so the words are written in several runs and must come back
  // joined.
  const lines: MarkedLine[] = [
    {
      text: '  C   G7 ',
      marks: [
        { start: 2, end: 8, style: weight },
        { start: 1, end: 4, style: 'underline' },
      ],
    },
    { text: '' },
    { text: 'plain' },
  ]
  writeSurface(surface, lines, baseBold)
  expect(readMarkedLines(surface, baseBold)).toEqual(lines)
})

test.each([
  [0, 4, 'ab|cd'],
  [0, 99, 'cd|'],
  [1, 3, ''],
  [9, 1, 'e|f'],
])('the caret goes to line %i, column %i', (line, column, around) => {
  const surface = surfaceWith('<div><b>ab</b>abcd</div><div><br></div><div>ef</div>')
  placeCaret(surface, line, column)
  const { anchorNode, anchorOffset = 0 } = getSelection() ?? {}
  const text = anchorNode?.textContent ?? ''
  expect(text && `${text.slice(0, anchorOffset)}|${text.slice(anchorOffset)}`).toMatch(around)
  // An empty line has no text node, so the caret stands in its block.
  if (!around) expect(anchorNode).toBe(surface.children[1])
})

// Column 9 is the space after 'ferry' and 16 the end of the text; both fall back to the character
// before.
test.each([
  [4, 'ferry'],
  [6, 'ferry'],
  [9, 'ferry'],
  [0, 'The'],
  [16, 'leaves'],
])('the word at column %i is %s', (column, word) => {
  const surface = surfaceWith('<div>The ferry leaves</div><div>at nine</div>')
  placeCaret(surface, 0, column)
  selectWord()
  expect(getSelection()?.toString()).toBe(word)
})
