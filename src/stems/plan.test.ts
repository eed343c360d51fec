/*
 * Checks the chunk plan with a table of lengths around the points where a chunk is added, and with
 * a sweep over many windows.
 */
import { expect, test } from 'vitest'
import { keptDurationSeconds, planSeparationChunks } from './plan.ts'

/** Each chunk as its start and length, and where in it the kept part begins. */
test.each([
  [0, []],
  [-1, []],
  [30, [[0, 30, 0]]],
  [30.5, [[0, 30.5, 0]]],
  [
    31,
    [
      [0, 30, 0],
      [29.25, 1.75, 0.375],
    ],
  ],
  [
    45,
    [
      [0, 30, 0],
      [29.25, 15.75, 0.375],
    ],
  ],
  [
    60,
    [
      [0, 30, 0],
      [29.25, 30.75, 0.375],
    ],
  ],
  [
    60.5,
    [
      [0, 30, 0],
      [29.25, 30, 0.375],
      [58.5, 2, 0.375],
    ],
  ],
])('%s s are separated in chunks that the separator can take', (seconds, chunks) => {
  // Chunks start 29.25 s apart. At 30.5 s only 1.25 s would be left for a second one, less than
  // the shortest of 1.75, so the first takes all. At 31 s exactly 1.75 is left, and a second chunk
  // appears.
  const plan = planSeparationChunks(seconds)
  expect(
    plan.map(({ startSeconds, durationSeconds, keepStartSeconds }) => [
      startSeconds,
      durationSeconds,
      keepStartSeconds,
    ]),
  ).toEqual(chunks)
})

test('what is kept of the chunks makes up the window', () => {
  for (let seconds = 0.7; seconds < 400; seconds += 1.37) {
    const plan = planSeparationChunks(seconds)
    expect(keptDurationSeconds(plan)).toBeCloseTo(seconds, 9)
    let end = 0
    for (const { startSeconds, keepStartSeconds, keepDurationSeconds } of plan) {
      // The sum alone would miss a gap that an equal overlap makes up for.
      expect(startSeconds + keepStartSeconds).toBeCloseTo(end, 9)
      end += keepDurationSeconds
    }
  }
})
