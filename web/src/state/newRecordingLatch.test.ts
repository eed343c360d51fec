/*
 * Asks twice before anything takes the request and expects true, then false: the latch keeps a
 * flag, not a count.
 */
import { expect, test, vi } from 'vitest'

test('a new recording asked for before the notebook is there is taken once', async () => {
  // The module adds its listener while loading, so window must exist before the import.
  vi.stubGlobal('window', new EventTarget())
  const { requestNewRecording, takeNewRecordingRequest } = await import('./newRecordingLatch.ts')
  expect(takeNewRecordingRequest()).toBe(false)
  requestNewRecording()
  window.dispatchEvent(new Event('pellucrane:new-recording'))
  expect([takeNewRecordingRequest(), takeNewRecordingRequest()]).toEqual([true, false])
})
