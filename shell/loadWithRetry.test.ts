import { expect, test } from 'vitest'
import { loadWithRetry } from './loadWithRetry.ts'

async function loadFailing(times: number, lastsUntil = Number.POSITIVE_INFINITY) {
  const told: unknown[] = []
  let tries = 0
  const isLoaded = await loadWithRetry(
    async () => {
      tries++
      if (tries <= times) throw new Error(`no ${tries}`)
    },
    {
      delayMs: (attempt) => {
        told.push(attempt)
        return 0
      },
      gone: () => tries >= lastsUntil,
      onFailure: (attempt, error) => told.push(`${attempt}: ${error}`),
    },
  )
  return { isLoaded, told }
}

test('a page that fails is loaded again, six times at most and only while there is a window', async () => {
  expect(await loadFailing(1)).toEqual({ isLoaded: true, told: ['1: Error: no 1', 1] })
  const { isLoaded, told } = await loadFailing(9)
  expect([isLoaded, told.length, told.at(-1)]).toEqual([false, 11, '6: Error: no 6'])
  expect(await loadFailing(9, 1)).toEqual({ isLoaded: false, told: ['1: Error: no 1'] })
})
