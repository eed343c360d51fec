import { expect, test } from 'vitest'
import { splitLyricLines } from './lyricLines.ts'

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
