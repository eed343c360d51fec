/*
 * Lets downloads fail under a stopped clock and counts how often their work is called, to tell
 * which failures earn a second try.
 */
import { expect, test, vi } from 'vitest'
import { stopClock } from '../../test/stoppedClock.ts'
import { cancelDownload, dedupeDownload, isDownloadInProgress } from './downloadJobs.ts'

const LOST = 'the network connection stopped at 400 of 1000 bytes'

/** A download that always ends like this, once something came or before. */
function startFailing(id: string, message: string, receivedBytes = 400) {
  stopClock()
  const work = vi.fn(async (report: (progress: never) => void) => {
    // With no bytes nothing is reported, so the job has no last progress and plans no second try.
    if (receivedBytes) report({ modelId: id, receivedBytes, totalBytes: 1000, percent: 40 } as never)
    throw new Error(message)
  })
  return { work, failed: expect(dedupeDownload(id, work)).rejects.toThrow(message) }
}

test.each([
  ['whose line broke off', LOST, 400, 2],
  ['that never had a line', 'getaddrinfo ENOTFOUND mirror.example', 0, 1],
  ['that the disk has no room for', 'ENOSPC: no space left on device, write', 400, 1],
  ['that the server refuses', 'https://mirror.example/a → HTTP 503', 400, 1],
])('a download %s', async (_, message, receivedBytes, tries) => {
  const { work, failed } = startFailing(message, message, receivedBytes)
  await failed
  // A try that the timer started plans no other, so the lost line stays at two calls through all
  // five minutes.
  for (let minute = 0; minute < 5; minute++) await vi.advanceTimersByTimeAsync(60_000)
  expect(work).toHaveBeenCalledTimes(tries)
})

test('a model that is removed, or asked for again, within that minute is not tried a second time', async () => {
  const { work, failed } = startFailing('small', LOST)
  await failed
  // The job has ended by now, so this only drops the timer.
  await cancelDownload('small')
  expect(vi.getTimerCount()).toBe(0)
  await expect(dedupeDownload('small', work)).rejects.toThrow(LOST)
  // The call before left a new timer, which starting this job clears.
  const asked = dedupeDownload('small', async () => 'here')
  expect([isDownloadInProgress('small'), vi.getTimerCount()]).toEqual([true, 0])
  expect(await asked).toBe('here')
})
