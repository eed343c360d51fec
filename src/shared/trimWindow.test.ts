/*
 * Covers the trim window from stored markers to a moving player. The first tables resolve markers
 * leniently, then normalize requested ones, which may be refused. The rest share one window of 3
 * to 8 seconds and check when a player is stopped, moved or left alone.
 */
import { expect, test } from 'vitest'
import {
  clampPositionToTrim,
  effectiveDurationSeconds,
  normalizeTrimMarkers,
  resolveTrimWindow,
  trimSeekCorrection,
  trimTimeUpdate,
} from './trimWindow.ts'

// A window that is too short grows at its end if the file has room, so 2 to 2.1 becomes 2 to 2.5.
// From 9.8 of 10 it would reach 10.3, so its start moves back to 9.5 instead.
test.each([
  ['no markers', 30, null, undefined, 0, 30],
  ['swapped markers', 10, 8, 3, 3, 8],
  ['too short at the end of the file', 10, 9.8, null, 9.5, 10],
  ['too short elsewhere', 10, 2, 2.1, 2, 2.5],
  ['a file that is shorter than any window', 0.3, null, null, 0, 0.3],
  ['no known duration', null, null, null, 0, 0],
  ['a duration that is no number', Number.NaN, null, null, 0, 0],
  ['markers outside the file', 30, -4, 45, 0, 30],
  ['a start that the file no longer reaches', 60, 200, null, 59.5, 60],
])('the window of %s', (_, duration, start, end, startSeconds, endSeconds) => {
  expect(resolveTrimWindow(duration, start, end)).toEqual({ startSeconds, endSeconds })
  expect(effectiveDurationSeconds(duration, start, end)).toBe(endSeconds - startSeconds)
})

// 10 to 10.4999995 falls short by less than the allowed millionth, so it passes and is widened to
// 10.5. The file of 0.4 s is accepted because two nulls are answered before its length is looked
// at.
test.each([
  [120, 0.04, 119.97, null, null],
  [120, 12.34567, null, 12.346, null],
  [120, 10, 10.4999995, 10, 10.5],
  [60, 10, 200, 10, null],
  [0.4, null, null, null, null],
])('of %d s, %j to %j is stored as %j to %j', (duration, start, end, trimStartSeconds, trimEndSeconds) => {
  expect(normalizeTrimMarkers(duration, start, end)).toEqual({ ok: true, trimStartSeconds, trimEndSeconds })
})

// Swapped markers are refused here, since 10 minus 20 is below the minimum, although
// resolveTrimWindow would put them in order.
test.each([
  [120, 10, 10.3, 'Trim region must be at least 0.5 seconds'],
  [120, 20, 10, 'Trim region must be at least 0.5 seconds'],
  [120, -1, null, 'trimStartSeconds must be a non-negative number or null'],
  [120, null, '7', 'trimEndSeconds must be a non-negative number or null'],
  [0.4, 0.1, null, 'Recording is too short to trim'],
])('of %d s, %j to %j is refused', (duration, start, end, error) => {
  expect(normalizeTrimMarkers(duration, start, end)).toEqual({ ok: false, error })
})

const window = { startSeconds: 3, endSeconds: 8 }

// Stopping starts at 7.95, which is 0.05 before the end. At 7.96 the player is still more than
// 0.01 away and is sent to 8; at 7.995 it counts as there.
test.each([
  ['short of the end', 7.96, false, { stop: true, seekTo: 8, position: 8 }],
  ['at the end', 7.995, false, { stop: true, seekTo: null, position: 8 }],
  ['resting past the end', 9, true, { stop: false, seekTo: null, position: 8 }],
  ['before the start', 1, false, { stop: false, seekTo: 3, position: 3 }],
  ['inside', 5, false, { stop: false, seekTo: null, position: 5 }],
])('a player %s', (_, seconds, paused, answer) => {
  expect(trimTimeUpdate(seconds, paused, window)).toEqual(answer)
})

test('a seek out of the window is brought back once', () => {
  expect(trimSeekCorrection(9.5, window, null)).toBe(8)
  // The last answer was already 8, so asking again could loop.
  expect(trimSeekCorrection(9.5, window, 8)).toBeNull()
  expect(trimSeekCorrection(8.005, window, null)).toBeNull()
  expect(clampPositionToTrim(Number.NaN, window)).toBe(3)
})
