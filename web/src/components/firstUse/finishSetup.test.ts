/*
 * Checks that finishSetup returns after one refused request and goes on telling the server in the
 * background.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { madeUpServer } from '../../testing/madeUpServer.ts'
import { finishSetup } from './finishSetup.ts'

test('the server is told of the end of setup until it knows, while the user goes on', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const server = madeUpServer([])
  server.refuseNext('first-use/complete')
  await finishSetup(25)
  const told = ['first-use/complete', { libraryPercent: 25 }]
  expect(server.edits).toEqual([told])
  server.refuseNext('first-use/complete')
  // The tries after 5 and 10 seconds fall within this minute. The first is refused, the second
  // accepted, and no more follow: three in all.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(server.edits).toEqual([told, told, told])
})
