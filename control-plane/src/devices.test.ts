/*
 * Runs registration and signed requests against a control plane started anew in each test. Devices
 * have real key pairs, so the tests can sign as a Mac would and then spoil one thing at a time.
 * Where a limit is tested, the test sets the clock or the caller's address itself, which lets it
 * stand right at the limit and one step past it.
 */
import { generateKeyPairSync } from 'node:crypto'
import { expect, test } from 'vitest'
import { makeDevice, registerDevice, startTestControlPlane } from '../../test/controlPlane.ts'

const ed25519 = makeDevice().registration.publicKey
const rsa = generateKeyPairSync('rsa', { modulusLength: 1024 })
  .publicKey.export({ format: 'der', type: 'spki' })
  .toString('base64')

// The id is checked before the key, so the cases without a right id get its error whatever the
// key. The RSA key is well-formed SPKI and fails only for its type.
test.each([
  [null, 'deviceId is required'],
  [{ publicKey: ed25519 }, 'deviceId is required'],
  [{ publicKey: ed25519, deviceId: 'a/../b' }, 'deviceId is required'],
  [{ publicKey: ed25519, deviceId: 'x'.repeat(129) }, 'deviceId is required'],
  [{ deviceId: 'mac:1' }, 'publicKey is not a valid SPKI key'],
  [{ publicKey: 'AAAA', deviceId: 'mac:1' }, 'publicKey is not a valid SPKI key'],
  [{ publicKey: rsa, deviceId: 'mac:1' }, 'publicKey must be Ed25519'],
])('a registration of %j is refused', async (body, error) => {
  const { send } = await startTestControlPlane()
  expect(await send('POST', '/v1/device/register', { body })).toMatchObject({ status: 400, body: { error } })
})

test('a device is known by its signature over exactly this request, for five minutes', async () => {
  let now = Date.now()
  const { origin, send } = await startTestControlPlane({ now: () => new Date(now) })
  const path = '/v1/share'
  const body = JSON.stringify({ sizeBytes: 30, lifetime: 'once', header: 'aGVhZGVy' })
  const device = await registerDevice(origin)
  const headers = device.sign('POST', path, body, now)
  const post = async (changed = {}, sent = body) =>
    (await send('POST', path, { body: sent, headers: { ...headers, ...changed } })).status

  expect(await post()).toBe(200)
  expect(await post({}, `${body} `)).toBe(401)
  expect(await post({ 'x-device-time': String(now + 1) })).toBe(401)
  expect(await post({ 'x-device-key': makeDevice().keyId })).toBe(401)
  expect(await post(makeDevice().sign('POST', path, body, now))).toBe(401)
  expect(await post(device.sign('GET', path, body, now))).toBe(401)
  // Even an empty query counts: the target is compared as it was sent.
  expect(await post(device.sign('POST', `${path}?`, body, now))).toBe(401)
  // Exactly five minutes still passes, as only a greater difference is refused.
  now += 300_000
  expect(await post()).toBe(200)
  now += 1
  expect(await post()).toBe(401)
  // Now 300,001 ms before the signing time: a clock that is behind is held to the same limit as
  // one that is ahead.
  now -= 600_002
  expect(await post()).toBe(401)
})

test('nobody speaks for another device by registering under its id', async () => {
  const { origin, send } = await startTestControlPlane()
  const mac = await registerDevice(origin)
  const { body: share } = await mac.send('POST', '/v1/share', {
    ...{ sizeBytes: 30, lifetime: 'unlimited', header: 'aGVhZGVy' },
  })
  const thief = makeDevice(mac.registration.deviceId)
  // The keyId sent along is ignored. The server works it out from the public key, so the Mac's
  // record isn't overwritten.
  await send('POST', '/v1/device/register', { body: { ...thief.registration, keyId: mac.keyId } })
  const path = `/v1/share/${share.token}/stats`
  // 403 and not 401: the signature is genuine, but the share belongs to another key.
  expect((await send('GET', path, { headers: thief.sign('GET', path) })).status).toBe(403)
  expect((await mac.send('GET', path)).status).toBe(200)
})

test('twenty new keys an hour come from one address, and known ones as often as they like', async () => {
  const { send } = await startTestControlPlane({ env: { CONTROL_PLANE_PROXY: '1' } })
  const register = async (from: string, device = makeDevice()) => {
    const headers = { 'X-Forwarded-For': from }
    return (await send('POST', '/v1/device/register', { headers, body: device.registration })).status
  }
  const known = makeDevice()
  for (let times = 0; times < 30; times++) expect(await register('203.0.113.7', known)).toBe(200)
  // Starts at 1, since the known key has used one of the twenty.
  for (let times = 1; times < 20; times++) expect(await register('203.0.113.7')).toBe(200)
  expect(await register('203.0.113.7')).toBe(429)
  expect(await register('203.0.113.7', known)).toBe(200)

  // Whoever has one of these has all addresses of its network.
  for (let times = 0; times < 20; times++) expect(await register(`2001:db8:0:1::${times}`)).toBe(200)
  // The "::" stands for a single zero group here, so the first 64 bits are those of the twenty
  // above. In the next address the fourth group is 2, which is another network.
  expect(await register('2001:db8::1:5:6:7:8')).toBe(429)
  expect(await register('2001:db8::2:0:0:0:1')).toBe(200)
})
