/*
 * Covers the three outcomes: work that throws before it returns a promise counts as failed too,
 * and a limit of -1 is raised to 0, so it times out at once.
 */
import { expect, test } from 'vitest'
import { drainWithTimeout } from './drainWithTimeout.ts'

test.each([
  ['drained', async () => {}, 60_000],
  ['failed', () => Promise.reject(new Error('no')), 60_000],
  [
    'failed',
    () => {
      throw new Error('at once')
    },
    60_000,
  ],
  ['timeout', () => new Promise(() => {}), -1],
])('%s', async (outcome, work, timeoutMs) => {
  expect(await drainWithTimeout(work, timeoutMs)).toBe(outcome)
})
