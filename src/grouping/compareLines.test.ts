/*
 * Checks how texts are cut into lines and how the lines of one are found in another. Most cases
 * build texts from a few invented lines, prepare them, and look at the score, the matches and the
 * hooks, which are matched lines that one of the texts repeats.
 */
import { expect, test } from 'vitest'
import { compareLines, prepareLines } from './compareLines.ts'

const linesOf = (...lines: string[]) => prepareLines(lines.join('\n'), null)
const textsOf = (text: string, segments: string[] | null = null) =>
  prepareLines(text, segments).lines.map((line) => line.text)

const LANTERN = 'left a lantern on the river'
const WATER = 'so the water knows your name'
const BOATS = 'every boat that ever carried us'
const RADIO = 'turn the kitchen radio down low'
const DISHES = 'dancing where the dishes go'

test('a text is cut into lines where its writer, its timing or its commas say', () => {
  const text = 'Salt and thunder tell me, storm inside a green bottle; letters from hungry gulls'
  const segments = ['Salt and thunder tell', 'me storm inside a green bottle', 'letters from hungry gulls']
  // A line break in the text wins over the timing: two lines, although there are three segments.
  expect(textsOf(text.replace(';', '\n'), segments)).toHaveLength(2)
  expect(textsOf(text, segments)).toEqual(segments)
  // Without the first segment the rest no longer cover the text, so punctuation cuts it instead
  // and `me` moves back to the first line.
  expect(textsOf(text, segments.slice(1))).toEqual([
    'Salt and thunder tell me',
    'storm inside a green bottle',
    'letters from hungry gulls',
  ])
  // With nothing to cut at, a line ends after ten words.
  const words = Array.from({ length: 25 }, (_, index) => `word${index}`)
  expect(textsOf(words.join(' ')).map((line) => line.split(' ').length)).toEqual([10, 10, 5])
})

test('lines that any song could have count for nothing', () => {
  expect(linesOf('la la la la la', 'you know what I mean', 'kitchen radio low').lines).toEqual([])
  expect(compareLines(linesOf(LANTERN), linesOf('you know what I mean')).score).toBe(0)
  expect(prepareLines(null, null).lines).toEqual([])
})

test('a line sung again with one wrong word is the same line, and a hook', () => {
  const song = linesOf(LANTERN, BOATS, LANTERN.replace('river', 'water'), LANTERN)
  expect(song.lines.map(({ repeats }) => repeats)).toEqual([3, 1])
  // One of two lines is found, yet the score isn't 1/2: the hook weighs two and the other line
  // one, so 2 of 3. The matched stretch lacks the one-letter word and reaches one word into the
  // lines on either side.
  expect(compareLines(song, linesOf(RADIO, LANTERN, DISHES))).toEqual({
    score: 2 / 3,
    matches: 1,
    hookMatches: 1,
    best: { line: LANTERN, match: `low ${LANTERN.replace(' a ', ' ')} dancing`, similarity: 1 },
  })
})

// Of four words one may be wrong, but not two.
test.each([
  ['storm inside the bottle', 1],
  ['storm inside some bottle', 1],
  ['storm inside some barrel', 0],
])('%j is found among other lines: %d', (line, matches) => {
  expect(compareLines(linesOf(line), linesOf(RADIO, 'storm inside the bottle', DISHES)).matches).toBe(matches)
})

test('a line is a hook when the other text sings it twice, not when it fits one place in two ways', () => {
  const withoutThe = linesOf(RADIO, 'storm inside blue bottle', DISHES)
  // With `the` missing, stretches of different length fit the same spot; they overlap, so they
  // count as one place.
  expect(compareLines(linesOf('storm inside the blue bottle'), withoutThe)).toMatchObject({
    matches: 1,
    hookMatches: 0,
  })
  const twice = linesOf(`${WATER} and`, RADIO, `oh ${WATER}`)
  expect(compareLines(linesOf(WATER), twice)).toMatchObject({ matches: 1, hookMatches: 1 })
})

test('the lines of the shorter text are looked for in the longer one', () => {
  const long = linesOf(LANTERN, WATER, BOATS, RADIO)
  const short = linesOf(WATER, DISHES)
  expect(compareLines(long, short)).toEqual(compareLines(short, long))
  // Measured by the shorter text, one of two lines is found; by the longer it would be one of
  // four.
  expect(compareLines(long, short)).toMatchObject({ score: 1 / 2, matches: 1 })
})
