/*
 * Sends signed help requests to a test control plane and checks the two limits on them: five an
 * hour for a Mac and twenty for an internet address.
 */
import { expect, test } from 'vitest'
import { registerDevice, startTestControlPlane } from '../../../test/controlPlane.ts'
import { loadRecords } from '../spaces.ts'

test('help requests are kept under the key that signed them, five an hour', async () => {
  const { origin, store, send } = await startTestControlPlane()
  const mac = await registerDevice(origin)
  // The body claims another device on purpose. The stored records must carry the ID of the signing
  // key instead.
  const write = (message: string) => mac.send('POST', '/v1/support', { message, device: 'another Mac' })

  expect((await send('POST', '/v1/support', { body: { message: 'Hello' } })).status).toBe(401)
  // A blank message takes no place, as five of the next seven still go through.
  expect(await write(' ')).toMatchObject({ status: 400, body: { error: 'message is required' } })
  const replies = await Promise.all(Array.from({ length: 7 }, () => write('Hello')))
  expect(replies.map(({ status }) => status).sort()).toEqual([200, 200, 200, 200, 200, 429, 429])
  const other = await registerDevice(origin)
  expect((await other.send('POST', '/v1/support', { message: 'Hello' })).body).toEqual({ ok: true })

  const records = await loadRecords(store, 'support/', (record) => record as { device: string })
  expect(records.map(({ device }) => device)).toEqual([...Array(5).fill(mac.keyId), other.keyId])
})

test('who registers anew for each message still sends twenty an hour from one address', async () => {
  const { origin, send } = await startTestControlPlane({ env: { CONTROL_PLANE_PROXY: '1' } })
  const body = JSON.stringify({ message: 'Buy now' })
  const write = async (
    mac: { sign: (method: string, path: string, body: string) => object },
    from: string,
  ) => {
    // Signed by hand so that the forwarded address can be added. The body sent must be the very
    // text that was signed.
    const headers = { ...mac.sign('POST', '/v1/support', body), 'X-Forwarded-For': from }
    return (await send('POST', '/v1/support', { headers, body })).status
  }
  const crowd = '203.0.113.7'
  // Each message comes from a new Mac, so no Mac gets near its own limit and only the address can
  // run out.
  for (let sent = 0; sent < 20; sent++) {
    expect(await write(await registerDevice(origin), crowd)).toBe(200)
  }
  const mac = await registerDevice(origin)
  for (let sent = 0; sent < 5; sent++) expect(await write(mac, crowd)).toBe(429)
  // None of these took the Mac's own places.
  expect(await write(mac, '203.0.113.8')).toBe(200)
})
