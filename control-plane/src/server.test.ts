import { expect, test } from 'vitest'
import { startTestControlPlane, TEST_KEYS } from '../../test/controlPlane.ts'

const LOCKED = [
  ['CONTROL_PLANE_ADMIN_KEY', '/v1/signups'],
  ['CONTROL_PLANE_BUILDS_KEY', '/v1/builds'],
  ['CONTROL_PLANE_HELP_KEY', '/v1/content/help/history?app=1.2.0'],
] as const

test.each(LOCKED)('%s opens %s, no other key does, and an empty one opens nothing', async (setting, path) => {
  const statusWith = async (plane: Awaited<ReturnType<typeof startTestControlPlane>>, key: string) =>
    (await plane.send('GET', path, { headers: { authorization: `Bearer ${key}` } })).status
  const plane = await startTestControlPlane()
  for (const [name, key] of Object.entries(TEST_KEYS)) {
    expect([name, await statusWith(plane, key)]).toEqual([name, name === setting ? 200 : 401])
  }
  const shut = await startTestControlPlane({ env: { [setting]: ' ' } })
  expect(await statusWith(shut, '')).toBe(503)
  expect(await statusWith(shut, ' ')).toBe(503)
})

test('a body that is too large is refused with an answer that its sender can read', async () => {
  const { send } = await startTestControlPlane()
  const reply = await send('POST', '/v1/signups', { body: Buffer.alloc(20 * 2 ** 20) })
  expect(reply).toMatchObject({ status: 413, body: { error: 'The body exceeds 1048576 bytes' } })
})

test('a page of another address may ask, with a key too', async () => {
  const { send } = await startTestControlPlane()
  const { status, headers } = await send('OPTIONS', '/v1/builds')
  expect(status).toBe(204)
  expect(headers.get('access-control-allow-origin')).toBe('*')
  expect(headers.get('access-control-allow-headers')).toContain('authorization')
})
