/*
 * Runs the daily snapshot loop on a faked clock and reads back, in hours since the start, when
 * snapshots were made. Each step moves the clock one hour, which fires the pending timer, then
 * waits until the loop has set its next one. `setImmediate` stays real, so that wait lets actual
 * file work finish.
 */
import { setImmediate } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { RunningApiServer } from '../src/api/server.ts'
import { withIndex } from '../src/database/withIndex.ts'
import { listSnapshots } from '../src/profile/snapshots.ts'
import { takeDailySnapshots } from './dailySnapshots.ts'

const HOUR_MS = 3_600_000

test('an app that stays open takes a snapshot each day, but not while another profile takes its place', async () => {
  withIndex(() => {})
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const begun = Date.now()
  const server = { replacedBy: null as RunningApiServer['replacedBy'] }
  const app = { server: server as RunningApiServer | null }
  takeDailySnapshots(app)

  /** Until the next ask is due. Polling would move the clock. */
  async function isAnswered() {
    while (vi.getTimerCount() === 0) await setImmediate()
  }
  await isAnswered()
  async function stayOpen(hours: number) {
    for (let hour = 0; hour < hours; hour++) {
      vi.advanceTimersByTime(HOUR_MS)
      await isAnswered()
    }
  }
  const taken = () =>
    listSnapshots().map(({ createdAt }) => Math.round((Date.parse(createdAt) - begun) / HOUR_MS))

  // The loop asks every hour. At hour 24 it takes nothing yet, at 25 it does.
  await stayOpen(26)
  expect(taken()).toEqual([25, 0])
  server.replacedBy = 'start over'
  // These hours end at 56, past the time a next snapshot would be due, so 57 is the first ask that
  // may take it.
  await stayOpen(30)
  server.replacedBy = null
  await stayOpen(1)
  expect(taken()).toEqual([57, 25, 0])

  app.server = null
  // Without a server the loop returns before its first await, so no wait is needed here.
  vi.advanceTimersByTime(HOUR_MS)
  expect(vi.getTimerCount()).toBe(0)
})
