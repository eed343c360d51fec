/*
 * Checks the arithmetic of a framed range: holding it inside a take, moving an edge or the whole,
 * and deciding on cutting and looping. Plain values go in and come out, with 1 second as the least
 * length.
 */
import { expect, test } from 'vitest'
import {
  clampRange,
  initialRange,
  isCuttable,
  isInsideRange,
  moveEdge,
  moveRangeTo,
  nudgeEdge,
  shouldLoopBack,
} from './snippetRange.ts'

const range = (startSeconds: number, endSeconds: number) => ({ startSeconds, endSeconds })

test.each([
  ['its edges in order', range(5, 3), 10, range(3, 5)],
  ['longer to the front at the end of the take', range(9.5, 9.8), 10, range(8.8, 9.8)],
  ['longer to the back elsewhere', range(2, 2.2), 10, range(2, 3)],
  ['the whole of a short take', range(0, 0.3), 0.5, range(0, 0.5)],
  ['inside a take that is shorter than thought', range(8, 30), 10, range(8, 10)],
])('a range is held %s', (_what, framed, duration, held) => {
  const { startSeconds, endSeconds } = clampRange(framed, duration)
  expect(startSeconds).toBeCloseTo(held.startSeconds)
  expect(endSeconds).toBeCloseTo(held.endSeconds)
})

test('an edge never comes closer to the other than a clip is long', () => {
  expect(moveEdge(range(2, 5), 'start', 4.5, 10)).toEqual(range(4, 5))
  expect(moveEdge(range(2, 5), 'end', 2.5, 10)).toEqual(range(2, 3))
  expect(moveEdge(range(2, 5), 'end', 12, 10)).toEqual(range(2, 10))
  expect(nudgeEdge(range(0, 5), 'start', -1, 10)).toEqual(range(0, 5))
  expect(nudgeEdge(range(2, 5), 'end', 1, 10, { coarse: true })).toEqual(range(2, 6))
})

test('a moved range keeps its length', () => {
  // A span of 4 leaves 6 as the latest start, so 8 is held there.
  expect(moveRangeTo(range(2, 6), 8, 10)).toEqual(range(6, 10))
  expect([initialRange(8, 10), initialRange(30, 60), initialRange(0, 4)]).toEqual([
    range(0, 10),
    range(30, 40),
    range(0, 4),
  ])
})

// Up to 0.0005 s past the end counts as rounding, so 10.0004 passes. A whole take of 0.5 s is
// still under the least length.
test.each([
  [range(0, 10.0004), 10, true],
  [range(0, 10.1), 10, false],
  [range(0, 0.5), 0.5, false],
  [range(1.3, 2.3), 10, true],
])('%j of a take of %d s can be cut: %s', (framed, duration, answer) => {
  expect(isCuttable(framed, duration)).toBe(answer)
})

test('only a listen that has been inside goes round', () => {
  const framed = range(2, 5)
  expect([2, 4.99, 5].map((position) => isInsideRange(framed, position))).toEqual([true, true, false])
  // 4.99 is still inside, but already past 5 less 0.02, where the loop begins again.
  expect(shouldLoopBack(4.99, framed, true)).toBe(true)
  expect(shouldLoopBack(7, framed, false)).toBe(false)
})
