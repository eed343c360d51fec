/*
 * Sends two edits through an EditQueue, of which the first fails at each try, and checks that the
 * second still gets its turn.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { serverMissed } from '../data/serverContact.ts'
import { EditQueue } from './editQueue.ts'

test('an edit that takes the server down each time gives way to the next one', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async () => Response.json({}))
  onTestFinished(() => {
    vi.unstubAllGlobals()
    vi.useRealTimers()
  })
  const queue = new EditQueue()
  const fatal = queue.send(async () => {
    // The queue tries again only while contact counts as lost, and passes the error on at the
    // third try.
    serverMissed()
    throw new Error('Nobody answers')
  })
  const next = queue.send(async () => 'saved')
  const answers = Promise.allSettled([fatal, next])
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await answers).toMatchObject([{ reason: new Error('Nobody answers') }, { value: 'saved' }])
})
