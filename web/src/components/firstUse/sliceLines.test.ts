/*
 * Pins how seconds become a short estimate, and which lines a share of the library gets.
 */
import { expect, test } from 'vitest'
import { sliceLines, sliceTime } from './sliceLines.ts'

// The unit is chosen before rounding: 59:50 is under 60 minutes, goes to the nearest five and
// reads ~60 min, not ~1 h.
test.each([
  [30, '<1 min'],
  [90, '~2 min'],
  [9 * 60 + 45, '~10 min'],
  [12.5 * 60, '~15 min'],
  [37 * 60, '~35 min'],
  [59 * 60 + 50, '~60 min'],
  [150 * 60, '~2.5 h'],
  [14 * 3600, '~14 h'],
])('%d seconds read %s', (seconds, label) => {
  expect(sliceTime(seconds)).toBe(label)
})

test('the time stands beside the size only when it can be told', () => {
  const slice = { percent: 5, count: 1, bytes: 1.5 * 1024 ** 3, audioSeconds: 60, etaSeconds: 90 } as const
  expect(sliceLines(slice)).toEqual(['1 memo', '1.5 GB · ~2 min'])
  expect(sliceLines({ ...slice, count: 40, etaSeconds: null })).toEqual(['40 memos', '1.5 GB'])
  expect(sliceLines({ ...slice, count: 0, bytes: 0, etaSeconds: null })).toEqual(['0 memos'])
})
