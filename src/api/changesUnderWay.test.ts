import { EventEmitter, once } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { startTestServer } from '../../test/apiServer.ts'
import { sendText } from './replies.ts'
import type { Route } from './route.ts'

test('who ends the server can first let it answer the changes that were sent, but not for ever', async () => {
  const events = new EventEmitter()
  const change: Route = {
    method: 'PUT',
    path: '/api/change',
    handle: async ({ response }) => {
      const answer = once(events, 'answer')
      events.emit('arrived')
      await answer
      sendText(response, 200, 'kept')
    },
  }
  const { ask, changesSettled } = await startTestServer({ recordings: [], routes: [change] })
  await changesSettled(60_000)

  const arrived = once(events, 'arrived')
  const reply = ask('/api/change', { method: 'PUT' })
  await arrived
  const settled = changesSettled(60_000).then(() => 'settled')
  await changesSettled(500)
  expect(await Promise.race([settled, setTimeout(0, 'waits')])).toBe('waits')
  events.emit('answer')
  expect(await (await reply).text()).toBe('kept')
  expect(await settled).toBe('settled')
})
