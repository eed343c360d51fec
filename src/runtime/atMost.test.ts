/*
 * Hands the limiter works that end when the test settles them, so that one array tells the order
 * in which they start.
 */
import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { atMost } from './atMost.ts'

test('two run at a time, the last to come is next, and one that fails makes room too', async () => {
  const whenFree = atMost(2)
  const started: number[] = []
  const ends: ((error?: Error) => void)[] = []
  const work = (number: number) =>
    whenFree(() => {
      started.push(number)
      return new Promise<number>((resolve, reject) => {
        ends[number] = (error) => (error ? reject(error) : resolve(number))
      })
    })
  const works = [0, 1, 2, 3, 4].map(work)
  expect(started).toEqual([0, 1])

  // Work 1 fails while 2, 3 and 4 wait, so 4 gets its place.
  ends[1]?.(new Error('no sound'))
  await expect(works[1]).rejects.toThrow('no sound')
  const late = work(5)
  await setImmediate()
  expect(started).toEqual([0, 1, 4])

  // Ending 0 lets 5 in, 4 lets 3 in, and 5 lets 2 in.
  for (const number of [0, 4, 5, 3, 2]) {
    ends[number]?.()
    await setImmediate()
  }
  expect(started).toEqual([0, 1, 4, 5, 3, 2])
  expect(await late).toBe(5)
})
