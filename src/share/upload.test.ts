/*
 * Runs `upload` against a local server that either reads slowly or doesn't read at all. Together
 * the tests fix that the time limit is for a standstill, not for the whole upload.
 */
import { once } from 'node:events'
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { upload } from './upload.ts'

async function startStore(take: RequestListener) {
  const server = createServer(take)
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

const SOUND = Buffer.alloc(50 * 2 ** 20, 'la')
const STALLED_MS = 4000
const PAUSE_MS = 250

test('a slow line has all the time it needs, as long as it takes something', async () => {
  let arrived = 0
  const store = await startStore(async (request, response) => {
    for await (const chunk of request) {
      const before = arrived
      arrived += chunk.length
      // Twenty pauses, together longer than the line may stall.
      if (Math.floor(arrived / 2.5e6) > Math.floor(before / 2.5e6)) await setTimeout(PAUSE_MS)
    }
    response.end()
  })
  expect(await upload(store, SOUND, STALLED_MS)).toBe(200)
  expect(arrived).toBe(SOUND.length)
})

test('a line that takes nothing more ends the upload, and the user is told', async () => {
  // The body is never read, so the buffers fill up and the socket falls idle.
  const store = await startStore(() => {})
  await expect(upload(store, SOUND, 200)).rejects.toThrow('Check your internet connection')
})
