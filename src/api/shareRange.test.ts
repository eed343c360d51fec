import { expect, test } from 'vitest'
import { clampShareRange, parseShareRange } from './shareRange.ts'

const range = (startSeconds: number, endSeconds: number) => ({ startSeconds, endSeconds })
const invalid = (error: string) => ({ kind: 'invalid', error })

test.each([
  ['', { kind: 'none' }],
  ['startSeconds=&endSeconds=%20', { kind: 'none' }],
  ['startSeconds=2.5&endSeconds=10', { kind: 'range', ...range(2.5, 10) }],
  ['startSeconds=1.3&endSeconds=2.3', { kind: 'range', ...range(1.3, 2.3) }],
  ['startSeconds=2', invalid('startSeconds and endSeconds must be given together')],
  ['startSeconds=&endSeconds=4', invalid('startSeconds and endSeconds must be given together')],
  ['startSeconds=0&endSeconds=Infinity', invalid('startSeconds and endSeconds must be numbers')],
  ['startSeconds=-1&endSeconds=4', invalid('startSeconds must not be negative')],
  ['startSeconds=3&endSeconds=3.5', invalid('A shared part must be at least 1s')],
  ['startSeconds=9&endSeconds=3', invalid('A shared part must be at least 1s')],
])('"%s" asks for %j', (query, asked) => {
  expect(parseShareRange(new URLSearchParams(query))).toEqual(asked)
})

test('a trim may leave less than anyone would frame', () => {
  expect(parseShareRange(new URLSearchParams('startSeconds=3&endSeconds=3.5'), 0).kind).toBe('range')
})

test.each([
  [range(5, 40), 30, range(5, 30)],
  [range(40, 50), 30, range(29, 30)],
  [range(0.2, 2), 0.5, range(0, 0.5)],
  [range(5, 40), null, range(5, 40)],
  [range(5, 40), 0, range(5, 40)],
])('%j of a recording of %j s is %j', (asked, duration, held) => {
  expect(clampShareRange(asked, duration)).toEqual(held)
})
