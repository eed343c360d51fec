/*
 * Follows private links from their making through upload and listening to their end, by time, by
 * use or by revocation. Most tests start from a helper that registers a Mac and makes one link.
 * Calls through the Mac are signed and act as the link's maker, while plain calls stand for anyone
 * who has the link. Clocks are variables that a test moves, and one test holds back the store's
 * writes to force a listen and a revocation to overlap.
 */
import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { encryptForShare, privateShareLink } from '../../../src/share/shareCrypto.ts'
import { registerDevice, startTestControlPlane } from '../../../test/controlPlane.ts'
import { listenToPrivateLink } from '../../../test/openPrivateLink.ts'
import type { ControlPlaneOptions } from '../server.ts'
import { getClient, listPrefix } from '../spaces.ts'

/**
 * A valid request that tests spread and override field by field. Its 100 bytes are also the exact
 * length that the uploads below must have.
 */
const SHARE = { sizeBytes: 100, lifetime: 'unlimited', header: 'aGVhZGVy' }

/**
 * Makes the link but uploads no sound. Listening is answered with 200 all the same, so tests about
 * counting and expiry can do without an upload.
 */
async function shareSomething(lifetime: string, options: ControlPlaneOptions = {}) {
  const plane = await startTestControlPlane(options)
  const mac = await registerDevice(plane.origin, options.now)
  const { body } = await mac.send('POST', '/v1/share', { ...SHARE, lifetime })
  const { token, uploadUrl, expiresAt } = body
  return { ...plane, mac, path: `/v1/share/${token}`, uploadUrl, expiresAt }
}

test('a shared recording opens with the key of its link', async () => {
  const plane = await startTestControlPlane()
  const mac = await registerDevice(plane.origin)
  const key = randomBytes(32)
  const sound = randomBytes(300_000)
  const blob = encryptForShare(key, sound, 'audio')
  // The announced size is that of the encrypted blob, since those are the bytes the store
  // receives.
  const { body: share } = await mac.send('POST', '/v1/share', { ...SHARE, sizeBytes: blob.length })
  expect(share).toEqual({
    token: expect.stringMatching(/^[\w-]{22}$/),
    uploadUrl: expect.any(String),
    expiresAt: null,
  })
  const headers = { 'Content-Type': 'application/octet-stream' }
  expect((await fetch(share.uploadUrl, { method: 'PUT', headers, body: blob })).status).toBe(200)

  const path = `/v1/share/${share.token}`
  expect((await plane.send('GET', path)).body).toEqual({ header: 'aGVhZGVy', open: true })
  const { body: listening } = await plane.send('POST', `${path}/listen`)
  // A page from another origin must be able to read the sound straight from the store, so the
  // store has to allow every origin.
  const fetched = await fetch(listening.audioUrl, { headers: { Origin: 'https://page.example' } })
  expect(fetched.headers.get('access-control-allow-origin')).toBe('*')
  const link = privateShareLink(plane.origin, share.token, key)
  expect(sound.equals((await listenToPrivateLink(link)).sound)).toBe(true)
})

test('only the announced sound can be uploaded', async () => {
  const { uploadUrl } = await shareSomething('unlimited')
  const upload = async (bytes: number, type = 'application/octet-stream') => {
    const headers = { 'Content-Type': type }
    return (await fetch(uploadUrl, { method: 'PUT', headers, body: Buffer.alloc(bytes) })).status
  }
  // Length and content type are both part of what was signed: one byte too many or another type is
  // refused, and the refusals don't use up the address.
  expect(await upload(101)).toBe(403)
  expect(await upload(100, 'text/html')).toBe(403)
  expect(await upload(100)).toBe(200)
})

test('every listen is counted with its time and address, a look at the link is not', async () => {
  let now = new Date('2027-01-05T10:00:00.000Z')
  const { send, mac, path } = await shareSomething('unlimited', {
    // With this setting the server takes the caller's address from X-Forwarded-For.
    now: () => now,
    env: { CONTROL_PLANE_PROXY: '1' },
  })
  const listen = (from: string) => send('POST', `${path}/listen`, { headers: { 'X-Forwarded-For': from } })
  await send('GET', path)
  // Of a chain of addresses the last one is logged. The earlier ones come from the caller's side
  // and could say anything.
  await listen('10.0.0.1, 203.0.113.7')
  now = new Date('2027-03-05T10:00:00.000Z')
  await listen('2001:db8::1')
  // This is no address, so the log falls back to that of the connection itself, 127.0.0.1. The
  // listen still counts, which makes three; the GET before them adds none.
  await listen('nowhere')
  expect((await mac.send('GET', `${path}/stats`)).body).toEqual({
    lifetime: 'unlimited',
    createdAt: '2027-01-05T10:00:00.000Z',
    expiresAt: null,
    open: true,
    listens: 3,
    log: [
      { at: '2027-01-05T10:00:00.000Z', ip: '203.0.113.7' },
      { at: '2027-03-05T10:00:00.000Z', ip: '2001:db8::1' },
      { at: '2027-03-05T10:00:00.000Z', ip: '127.0.0.1' },
    ],
  })
})

test('a link for one listen opens once, however many ask at the same moment', async () => {
  const { send, mac, path } = await shareSomething('once')
  expect((await send('GET', path)).body.open).toBe(true)
  // Sent together, so that several listens can read the record while it is still open. Just one
  // may win; the other nine must find the link ended.
  const listens = await Promise.all(Array.from({ length: 10 }, () => send('POST', `${path}/listen`)))
  expect(listens.map(({ status }) => status).sort()).toEqual([200, ...Array(9).fill(410)])
  expect((await send('GET', path)).body.open).toBe(false)
  expect((await mac.send('GET', `${path}/stats`)).body).toMatchObject({ open: false, listens: 1 })
})

test('a link for 24 hours ends after them', async () => {
  let now = new Date('2027-01-05T10:00:00.000Z')
  const { send, path, expiresAt } = await shareSomething('24h', { now: () => now })
  expect(expiresAt).toBe('2027-01-06T10:00:00.000Z')
  now = new Date('2027-01-06T09:59:59.999Z')
  // The last millisecond before expiresAt still counts as open. At expiresAt itself the link has
  // ended.
  expect((await send('POST', `${path}/listen`)).status).toBe(200)
  now = new Date('2027-01-06T10:00:00.000Z')
  expect((await send('POST', `${path}/listen`)).status).toBe(410)
  expect((await send('GET', path)).body.open).toBe(false)
})

test('only its maker can revoke a link, and nothing of it stays', async () => {
  const { origin, store, send, mac, path, uploadUrl } = await shareSomething('unlimited')
  const headers = { 'Content-Type': 'application/octet-stream' }
  await fetch(uploadUrl, { method: 'PUT', headers, body: Buffer.alloc(100) })
  const stranger = await registerDevice(origin)
  // A registered Mac that isn't the maker gets 403, a caller without a signature 401. After both,
  // the record and the sound must still be in the store.
  expect((await stranger.send('POST', `${path}/revoke`, {})).status).toBe(403)
  expect((await send('POST', `${path}/revoke`)).status).toBe(401)
  expect(await listPrefix(store, 'shares/')).toHaveLength(2)

  expect((await mac.send('POST', `${path}/revoke`, {})).status).toBe(200)
  expect(await listPrefix(store, 'shares/')).toEqual([])
  // The record is gone, so even the maker now gets the answer for a link that never was.
  expect((await mac.send('POST', `${path}/revoke`, {})).status).toBe(404)
  expect((await send('POST', `${path}/listen`)).status).toBe(404)
})

test.each([
  ['honours', 404],
  ['ignores', 200],
])(
  'a link is revoked while a listen is being counted, in a store that %s conditions',
  async (conditions, heard) => {
    const { store, send, mac, path, uploadUrl } = await shareSomething('unlimited')
    const headers = { 'Content-Type': 'application/octet-stream' }
    await fetch(uploadUrl, { method: 'PUT', headers, body: Buffer.alloc(100) })
    let write = () => {}
    // The promise hands out its resolve function as write(), so the test itself decides when held
    // writes go on.
    const untilRevoked = new Promise<void>((resolve) => {
      write = resolve
    })
    let writes = 0
    getClient(store).middlewareStack.add(
      (next, { commandName }) =>
        async (sent) => {
          // Only writes are held; reads and deletes pass, so the revocation can delete while the
          // listen is stuck.
          if (commandName !== 'PutObjectCommand') return next(sent)
          writes++
          await untilRevoked
          // Without IfMatch the store writes whatever is there now, just as one that ignores
          // conditions would.
          return next(conditions === 'ignores' ? { input: { ...sent.input, IfMatch: undefined } } : sent)
        },
      { step: 'initialize' },
    )
    const listen = send('POST', `${path}/listen`)
    // Once the write is held, the listen has already read the record and found it open. Revoking
    // any earlier wouldn't test the overlap.
    await expect.poll(() => writes).toBe(1)
    const revoke = mac.send('POST', `${path}/revoke`, {})
    // Both objects must vanish while the listen is still held, which shows that the first delete
    // doesn't wait for it.
    await expect.poll(() => listPrefix(store, 'shares/')).toEqual([])
    write()
    expect((await revoke).status).toBe(200)
    // Where conditions count, the late write fails because the record is gone, and the listen ends
    // in 404. Where they don't, it brings the record back and answers 200, and the revocation's
    // second delete has to remove it. Either way the store ends up empty.
    expect((await listen).status).toBe(heard)
    expect(await listPrefix(store, 'shares/')).toEqual([])
  },
)

test('a Mac makes sixty links an hour', async () => {
  let now = Date.now()
  const { origin } = await startTestControlPlane({ now: () => new Date(now) })
  const mac = await registerDevice(origin, () => new Date(now))
  const share = async (fields = {}) => (await mac.send('POST', '/v1/share', { ...SHARE, ...fields })).status
  // A refused request takes no place in the hour: sixty of the next 61 still succeed.
  expect(await share({ sizeBytes: 0 })).toBe(400)
  const first = await Promise.all(Array.from({ length: 61 }, () => share()))
  expect(first.sort()).toEqual([...Array(60).fill(200), 429])
  now += 60 * 60_000
  expect(await share()).toBe(200)
})

// The limit is 50 × 2^20 = 52,428,800 bytes, itself allowed; one more gives 413. A success has no
// error field, hence the undefined.
test.each([
  [{ lifetime: 'forever' }, 400, 'lifetime must be "once", "24h" or "unlimited"'],
  [{ sizeBytes: 52_428_801 }, 413, 'This take is too long for a private link (50 MB limit).'],
  [{ sizeBytes: 52_428_800 }, 200, undefined],
  [{ sizeBytes: '100' }, 400, 'sizeBytes must be a whole number above 0'],
  [{ header: '<script>' }, 400, 'header must be base64url text'],
])('a share with %j is answered with %i', async (fields, status, error) => {
  const { origin } = await startTestControlPlane()
  const mac = await registerDevice(origin)
  const reply = await mac.send('POST', '/v1/share', { ...SHARE, ...fields })
  expect(reply.status).toBe(status)
  expect(reply.body.error).toBe(error)
})
