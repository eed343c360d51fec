/*
 * Checks line pairing from the bottom up: the similarity of two lines, the best pairing in order,
 * and the shortcut that leaves only the edited middle to be aligned.
 */
import { expect, test, vi } from 'vitest'
import { alignEdited, alignLines, lineSimilarities } from './alignLines.ts'

test.each([
  ['Hello, world!', 'hello world', 1],
  ['a a b', 'a b b', 4 / 6],
  ["don't", 'dont', 1],
  ['Ça va, été', 'ça va été', 1],
  ['...', '...', 0],
])('%s and %s are alike by %d', (a, b, share) => {
  expect(lineSimilarities([a], [b])[0]?.[0]).toBeCloseTo(share)
})

const HEARD = ['the ferry leaves at nine', 'and I am on the quay', 'the ferry leaves at nine', 'without me']

test.each<[string, string[], number[]]>([
  ['the same words', HEARD, [0, 1, 2, 3]],
  ['a new line at the top', ['Chorus', ...HEARD], [-1, 0, 1, 2, 3]],
  ['a rewritten line', ['The ferry leaves at ten', 'something new', ...HEARD.slice(2)], [0, -1, 2, 3]],
  ['one of two that are the same', ['the ferry leaves at nine'], [0]],
  ['lines that changed places', ['without me', 'and I am on the quay'], [-1, 1]],
])('edited lines find where they came from: %s', (_what, edited, partners) => {
  expect(alignLines(edited, HEARD)).toEqual(partners)
})

test.each<[string, string[], string[], string[], number[]]>([
  ['a line changed', ['a', 'x', 'd'], ['a', 'b', 'c', 'd'], ['x'], [0, 1, 3]],
  ['a verse sung once more', ['a', 'b', 'a', 'b'], ['a', 'b'], ['a', 'b'], [0, 1, -1, -1]],
  ['nothing changed', ['a', 'b'], ['a', 'b'], [], [0, 1]],
])('only what was edited is looked for among the old lines: %s', (_what, edited, old, between, partners) => {
  const align = vi.fn((lines: readonly string[], left: readonly string[]) =>
    lines.map(() => (left.length ? 0 : -1)),
  )
  expect(alignEdited(edited, old, align)).toEqual(partners)
  expect(align).toHaveBeenCalledExactlyOnceWith(between, expect.anything())
})
