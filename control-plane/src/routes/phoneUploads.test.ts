/*
 * Runs the upload, pending and acknowledge routes against a test control plane and its store, with
 * one registered Mac and the account it opened. Tests use the helpers returned by the setup, which
 * send as that account unless they are given another. Where time matters, a test moves a variable
 * that the server's clock reads. Two tests hook into the store's client to change or count what
 * passes through it.
 */
import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { ask, makeAccount, registerDevice, startTestControlPlane } from '../../../test/controlPlane.ts'
import { startControlPlane } from '../server.ts'
import { getClient } from '../spaces.ts'

/** A control plane, and an account that a registered Mac has opened there. */
async function startWithAccount(now = () => new Date()) {
  const plane = await startTestControlPlane({ now })
  const mac = await registerDevice(plane.origin, now)
  const headers = makeAccount()
  // Signed by the Mac, unlike upload and ack, which carry the account's headers alone, as a
  // phone's calls do.
  const pending = (own = headers) => mac.send('GET', '/v1/sync/pending', undefined, own)
  const upload = (fields = {}, own = headers) =>
    plane.send('POST', '/v1/sync/upload', { headers: own, body: { fileName: 'Wait....m4a', ...fields } })
  const ack = (objectKeys: unknown[], own = headers) =>
    plane.send('POST', '/v1/sync/ack', { headers: own, body: { objectKeys } })
  // This first signed call is what opens the account. Without it, upload and ack would answer 403,
  // as they do for a made-up account below.
  expect((await pending()).status).toBe(200)
  return { ...plane, mac, headers, pending, upload, ack }
}

test('a phone’s recording waits for the Mac of its account until that one has it', async () => {
  const { origin, pending, upload, ack } = await startWithAccount()
  const sound = randomBytes(5000)
  const { objectKey, uploadUrl } = (await upload({ sizeBytes: sound.length })).body
  // The address is signed for 5000 bytes, so a body of 4999 is refused by the store and leaves
  // nothing behind.
  expect((await fetch(uploadUrl, { method: 'PUT', body: sound.subarray(1) })).status).toBe(403)
  expect((await fetch(uploadUrl, { method: 'PUT', body: sound })).status).toBe(200)

  const stranger = makeAccount()
  const own = await registerDevice(origin)
  expect((await own.send('GET', '/v1/sync/pending', undefined, stranger)).body).toEqual({ items: [] })
  // Naming another account's key is no error; it just counts as nothing, and the recording is
  // still listed below.
  expect((await ack([objectKey], stranger)).body).toEqual({ deleted: 0 })

  const { items } = (await pending()).body
  expect(items).toEqual([{ objectKey, sizeBytes: 5000, downloadUrl: expect.any(String) }])
  const fetched = await fetch(items[0].downloadUrl)
  expect(sound.equals(Buffer.from(await fetched.arrayBuffer()))).toBe(true)

  // A key named twice is deleted and counted once.
  expect((await ack([objectKey, objectKey])).body).toEqual({ deleted: 1 })
  expect((await pending()).body).toEqual({ items: [] })
})

test('an account that no Mac has opened takes nothing and shows nothing', async () => {
  const { send, upload, ack } = await startWithAccount()
  const madeUp = makeAccount()
  const replies = [
    await upload({}, madeUp),
    await ack([], madeUp),
    await send('GET', '/v1/sync/pending', { headers: madeUp }),
  ]
  expect(replies.map(({ status }) => status)).toEqual([403, 403, 403])
})

test('a Mac whose clock is off gets what waits for it, but opens no account', async () => {
  const { headers, mac, send } = await startWithAccount()
  // Signed six minutes in the past. The headers are made by hand so that one late signature can be
  // sent along with different accounts.
  const late = mac.sign('GET', '/v1/sync/pending', '', Date.now() - 6 * 60_000)
  const pending = (account: object) => send('GET', '/v1/sync/pending', { headers: { ...account, ...late } })
  expect(await pending(headers)).toMatchObject({ status: 200, body: { items: [] } })
  expect((await pending(makeAccount())).status).toBe(401)
})

test('a Mac has one account, and gets another one once nothing can come to the first any more', async () => {
  let now = Date.now()
  const { pending, upload, ack } = await startWithAccount(() => new Date(now))
  const next = makeAccount()
  const { objectKey, uploadUrl } = (await upload()).body
  expect((await pending(next)).status).toBe(409)
  await fetch(uploadUrl, { method: 'PUT', body: 'a song' })
  // Fifteen minutes later the upload address has run out, but the song still waits, so the Mac
  // can't change accounts yet. Only after the acknowledgement does the next account open, and from
  // then on the first one is refused.
  now += 15 * 60_000
  expect((await pending(next)).status).toBe(409)
  expect((await upload({}, next)).status).toBe(403)
  await ack([objectKey])
  expect((await pending(next)).status).toBe(200)
  expect((await upload({}, next)).status).toBe(200)
  expect((await upload()).status).toBe(403)
})

test('an account takes 20 GB, and an address that was handed out counts for as long as it holds', async () => {
  let now = Date.now()
  const { upload } = await startWithAccount(() => new Date(now))
  const statuses = async (count: number, fields: object) => {
    const replies = await Promise.all(Array.from({ length: count }, () => upload(fields)))
    return replies.map(({ status }) => status).sort()
  }
  // 40 of the largest, and 480 MB.
  expect(await statuses(42, {})).toEqual([...Array(40).fill(200), 429, 429])
  expect(await statuses(2, { sizeBytes: 480 * 2 ** 20 })).toEqual([200, 429])
  // Nothing was sent to any of those addresses, so once they have run out their room is free
  // again.
  now += 15 * 60_000
  expect(await statuses(1, {})).toEqual([200])
})

test('a recording that came too large is deleted', async () => {
  const { store, pending, upload } = await startWithAccount()
  const { uploadUrl } = (await upload()).body
  await fetch(uploadUrl, { method: 'PUT', body: 'a song' })
  const most = 524_288_000
  let told = most
  // Rewrites the sizes in the store's listings, so the limit can be tested without sending 500 MB.
  // The variable is read anew for each listing, so changing it takes effect at once.
  getClient(store).middlewareStack.add(
    (next, { commandName }) =>
      async (sent) => {
        const answer = await next(sent)
        const { Contents } = answer.output as { Contents?: { Size: number }[] }
        if (commandName === 'ListObjectsV2Command') for (const file of Contents ?? []) file.Size = told
        return answer
      },
    { step: 'initialize' },
  )
  // Exactly 524,288,000 bytes are still listed; one byte more is too many.
  expect((await pending()).body.items).toMatchObject([{ sizeBytes: most }])
  told++
  expect((await pending()).body.items).toEqual([])
  // Back at the permitted size the file still doesn't show, which proves that it was deleted and
  // not just left out of the answer.
  told--
  expect((await pending()).body.items).toEqual([])
})

test('nothing is deleted but what waits, whatever an acknowledgement names', async () => {
  const { store, upload, ack } = await startWithAccount()
  let deletes = 0
  // Counts the delete commands that reach the store's client, since an answer of 0 alone wouldn't
  // show that none was sent.
  getClient(store).middlewareStack.add((next, { commandName }) => (sent) => {
    if (commandName === 'DeleteObjectCommand') deletes++
    return next(sent)
  })
  const { objectKey } = (await upload()).body
  // Each key is the real one with a number after it, so it resembles the account's own keys but
  // names nothing that waits. All 1001 are over the limit; without the first, 1000 are accepted
  // and delete nothing.
  const madeUp = Array.from({ length: 1001 }, (_, at) => `${objectKey}${at}`)
  expect((await ack(madeUp)).status).toBe(400)
  expect((await ack(madeUp.slice(1))).body).toEqual({ deleted: 0 })
  expect(deletes).toBe(0)
})

test.each([
  ['', 401],
  ['Bearer my-account', 401],
])('a credential that could be guessed (%j) opens no account', async (authorization, status) => {
  const { send } = await startTestControlPlane()
  expect((await send('GET', '/v1/sync/pending', { headers: { authorization } })).status).toBe(status)
})

test('without a store the server runs, and says that it has none', async () => {
  // With an empty environment the server must still start. The lack of a store shows only when a
  // route asks for it, as a 503.
  const { origin, close } = await startControlPlane({ env: {} })
  expect((await ask(`${origin}/v1/sync/pending`, 'GET', { headers: makeAccount() })).status).toBe(503)
  await close()
})
