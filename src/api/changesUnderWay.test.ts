/*
 * Holds back the answer to one change to check that the wait for changes gives up at its own
 * limit, and otherwise ends soon after that answer is out.
 */
import { once } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { startTestServer } from '../../test/apiServer.ts'
import { slowChange } from '../../test/slowChange.ts'

test('who ends the server can first let it answer the changes that were sent, but not for ever', async () => {
  const { events, route } = slowChange()
  const { ask, changesSettled } = await startTestServer({ recordings: [], routes: [route] })
  await changesSettled(60_000)

  const arrived = once(events, 'arrived')
  const reply = ask('/api/change', { method: 'PUT' })
  await arrived
  const settled = changesSettled(60_000).then(() => 'settled')
  // These 500 ms run out while the change is still unanswered; the longer wait, begun just before,
  // has to be pending then.
  await changesSettled(500)
  expect(await Promise.race([settled, setTimeout(0, 'waits')])).toBe('waits')
  events.emit('answer')
  expect(await (await reply).text()).toBe('kept')
  expect(await settled).toBe('settled')
})
