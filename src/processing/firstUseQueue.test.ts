/*
 * Checks how the first takes for a new user are picked. Playable takes are cut to the newest part
 * of the library, thinned to candidates, thinned again to the wanted count and sorted by length.
 * Since each id is the take's age in days, expected ids show directly how far back a pick lies.
 */
import { expect, test } from 'vitest'
import { recordingOf } from '../../test/apiServer.ts'
import { pickEvenlySpaced, selectFirstUseQueue } from './firstUseQueue.ts'

/** The first is the newest, and the longest. */
const takes = (count: number) =>
  Array.from({ length: count }, (_, age) =>
    recordingOf(`${age}`, {
      recordedAt: new Date(Date.UTC(2026, 0, 1) - age * 86_400_000).toISOString(),
      durationSeconds: 1000 - age,
      resolvedBackupPath: `/${age}.m4a`,
    }),
  )
const queueOf = (recordings: ReturnType<typeof takes>, takeCount: number) =>
  selectFirstUseQueue(recordings, takeCount).map(({ sourceId }) => sourceId)

test.each([
  [6, 5, [0, 1, 3, 4, 5]],
  [4, 3, [0, 2, 3]],
  [10, 4, [0, 3, 6, 9]],
  [10, 1, [0]],
  [3, 5, [0, 1, 2]],
  [3, 0, []],
])('of %i items, %i that lie evenly apart', (length, count, expected) => {
  // For 6 items and 5 picks the places are 0, 1.25, 2.5, 3.75 and 5, which round to 0, 1, 3, 4 and
  // 5.
  expect(pickEvenlySpaced([...Array(length).keys()], count)).toEqual(expected)
})

test('the first takes come from most of the library, the shortest first', () => {
  // Of 100 takes the newest 75 are in reach, so 74 is the oldest pick.
  expect(queueOf(takes(100), 5)).toEqual(['74', '55', '39', '19', '0'])
  // No more than the 20 candidates can come out, even when 30 are wanted.
  expect(queueOf(takes(100), 30)).toHaveLength(20)
  expect(queueOf(takes(6), 5)).toEqual(['4', '3', '2', '1', '0'])
  expect(queueOf(takes(3), 5)).toEqual(['2', '1', '0'])
})

test('only what can be played takes part; of one length, the order is fixed, and an unknown one comes last', () => {
  const [a, b, c, d, e] = takes(5)
  if (!a || !b || !c || !d || !e) throw new Error('There are five')
  const recordings = [
    { ...a, durationSeconds: null },
    { ...b, durationSeconds: 7 },
    { ...c, durationSeconds: 7 },
    { ...d, deleted: true },
    { ...e, resolvedBackupPath: null },
  ]
  // Takes 1 and 2 both last 7 seconds, so their ids decide, whatever the order of the input.
  expect(queueOf(recordings.reverse(), 5)).toEqual(['1', '2', '0'])
  expect(queueOf([], 5)).toEqual([])
})
