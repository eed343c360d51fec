import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { ask, startTestControlPlane } from '../../../test/controlPlane.ts'
import { startControlPlane } from '../server.ts'

const account = () => ({ authorization: `Bearer ${randomBytes(32).toString('base64url')}` })

test('a phone’s recording waits for the Mac of its account until that one has it', async () => {
  const { send } = await startTestControlPlane()
  const headers = account()
  const sound = randomBytes(5000)
  const body = { fileName: 'Wait....m4a', sizeBytes: sound.length }
  const { body: upload } = await send('POST', '/v1/sync/upload', { headers, body })
  expect((await fetch(upload.uploadUrl, { method: 'PUT', body: sound.subarray(1) })).status).toBe(403)
  expect((await fetch(upload.uploadUrl, { method: 'PUT', body: sound })).status).toBe(200)

  const stranger = account()
  expect((await send('GET', '/v1/sync/pending', { headers: stranger })).body).toEqual({ items: [] })
  const keys = { objectKeys: [upload.objectKey] }
  expect((await send('POST', '/v1/sync/ack', { headers: stranger, body: keys })).status).toBe(200)

  const { body: pending } = await send('GET', '/v1/sync/pending', { headers })
  expect(pending.items).toEqual([
    { objectKey: upload.objectKey, sizeBytes: 5000, downloadUrl: expect.any(String) },
  ])
  const fetched = await fetch(pending.items[0].downloadUrl)
  expect(sound.equals(Buffer.from(await fetched.arrayBuffer()))).toBe(true)

  await send('POST', '/v1/sync/ack', { headers, body: keys })
  expect((await send('GET', '/v1/sync/pending', { headers })).body).toEqual({ items: [] })
})

test.each([
  ['', 401],
  ['Bearer my-account', 401],
])('a credential that could be guessed (%j) opens no account', async (authorization, status) => {
  const { send } = await startTestControlPlane()
  expect((await send('GET', '/v1/sync/pending', { headers: { authorization } })).status).toBe(status)
})

test('without a store the server runs, and says that it has none', async () => {
  const { origin, close } = await startControlPlane({ env: {} })
  expect((await ask(`${origin}/v1/sync/pending`, 'GET', { headers: account() })).status).toBe(503)
  await close()
})
