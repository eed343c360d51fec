/*
 * Checks that rows without words return to their places after the lines around them were edited.
 * Songs are written as one string with a slash between rows, and the result is joined the same way
 * to compare it.
 */
import { expect, test } from 'vitest'
import { putRowsBack } from './rowsWithoutWords.ts'

/** A line in capitals is a row of chords over no words. */
const linesOf = (song: string) =>
  song.split('/').map((text) => (/[A-Z]/.test(text) ? { text: '', chords: text } : { text }))

/**
 * The sources count "one", "two" and "three" as 0, 1 and 2. G stands second of the three rows
 * between "two" and "three".
 */
const SONG = 'AM/  /one/two//G//three/C'

// In the longer gap of four blank rows, G keeps its place 1, so one blank row stays above it and
// two below.
test.each<[string, string, number[], string]>([
  ['as it was', '//one/two////three/', [0, 1, 2], 'AM//one/two//G//three/C'],
  ['without its blank lines', 'one/two/three', [0, 1, 2], 'AM/one/two/G/three/C'],
  ['with a line above', 'new//one/two/three', [-1, 0, 1, 2], 'new/AM/one/two/G/three/C'],
  ['with a verse written on', '//one/two/new////three/', [0, 1, -1, 2], 'AM//one/two/new//G//three/C'],
  [
    'with a verse that begins earlier',
    '//new/one/two////three/',
    [-1, 0, 1, 2],
    'AM//new/one/two//G//three/C',
  ],
  ['with an ending', '//one/two////three/new/', [0, 1, 2, -1], 'AM//one/two//G//three/new/C'],
  ['with a longer gap', 'one/two/////three', [0, 1, 2], 'AM/one/two//G///three/C'],
  ['with a line rewritten', '//one/new///three', [0, -1, 2], 'AM//one/new//G/three/C'],
  ['with a verse gone', 'one', [0], 'AM/one/G/C'],
  ['all new', 'new', [-1], 'AM/G/C/new'],
])('chords over no words stay where they stood in a song %s', (_how, lines, sources, expected) => {
  const rows = putRowsBack(linesOf(lines), linesOf(SONG), sources)
  expect(rows.map(({ text, chords }) => chords ?? text).join('/')).toBe(expected)
})

test('blank lines come back as they stood, but none around a verse that is gone', () => {
  const back = (lines: string, sources: number[]) =>
    putRowsBack(linesOf(lines), linesOf('one/two///three//four'), sources, { blankLines: true })
      .map(({ text }) => text)
      .join('/')
  expect(back('one/two/three/four', [0, 1, 2, 3])).toBe('one/two///three//four')
  expect(back('one/new/three/four', [0, -1, 2, 3])).toBe('one/new///three//four')
  // Both gaps around the missing "three" fall after "two": the first brings its two blank lines,
  // the second none.
  expect(back('one/two/four', [0, 1, 3])).toBe('one/two///four')
  expect(back('three', [2])).toBe('three')
})
