import { expect, test } from 'vitest'
import { registerDevice, startTestControlPlane } from '../../../test/controlPlane.ts'
import { loadRecords } from '../spaces.ts'

test('help requests are kept under the key that signed them, five an hour', async () => {
  const { origin, store, send } = await startTestControlPlane()
  const mac = await registerDevice(origin)
  const write = (message: string) => mac.send('POST', '/v1/support', { message, device: 'another Mac' })

  expect((await send('POST', '/v1/support', { body: { message: 'Hello' } })).status).toBe(401)
  expect(await write(' ')).toMatchObject({ status: 400, body: { error: 'message is required' } })
  const replies = await Promise.all(Array.from({ length: 7 }, () => write('Hello')))
  expect(replies.map(({ status }) => status).sort()).toEqual([200, 200, 200, 200, 200, 429, 429])
  const other = await registerDevice(origin)
  expect((await other.send('POST', '/v1/support', { message: 'Hello' })).body).toEqual({ ok: true })

  const records = await loadRecords(store, 'support/', (record) => record as { device: string })
  expect(records.map(({ device }) => device)).toEqual([...Array(5).fill(mac.keyId), other.keyId])
})
