/*
 * Starts the control plane as a process of its own, fills its store with one victim's share,
 * upload and usage report, then sends it seeded random requests in batches. Most are well-formed
 * HTTP with hostile contents, about a tenth are raw text. Every answer is checked as it comes in;
 * afterwards the stored objects, the server's memory and the telemetry summary are compared with
 * what they were or may be. The snapshot of the store must be taken after the victim's data is in
 * place and before the first attack.
 */
import { once } from 'node:events'
import { type IncomingMessage, type RequestOptions, request } from 'node:http'
import { text } from 'node:stream/consumers'
import { GetObjectCommand } from '@aws-sdk/client-s3'
import { expect, test } from 'vitest'
import { type Random, seededRandom } from '../../scripts/sample-library/random.ts'
import { ask, makeAccount, registerDevice, startTestStore, TEST_KEYS } from '../../test/controlPlane.ts'
import { startControlPlaneProcess } from '../../test/controlPlaneProcess.ts'
import { hostileRequest } from '../../test/hostileRequests.ts'
import { randomRequest, sendRaw } from '../../test/randomRequests.ts'
import { usageReport } from '../test/sampleReports.ts'
import { ROUTES } from './routeTable.ts'
import { getClient, listPrefix, type SpacesConfig } from './spaces.ts'

// More of them: PELLUCRANE_REQUESTS=100000 npx vitest run control-plane/src/hostileRequests.test.ts
const REQUESTS = Number(process.env.PELLUCRANE_REQUESTS ?? 400)
/**
 * Seed and request number together make up one request's randomness, so a fault reported as `37:
 * …` can be looked for again under the same seed.
 */
const SEED = Number(process.env.PELLUCRANE_SEED ?? 1)
/**
 * Requests go out in whole batches, so a count that isn't a multiple of 16 is rounded up: 100
 * sends 112.
 */
const AT_ONCE = 16
/** What the server may take more than when it had answered a tenth of them. Before that it isn't warm yet. */
const MORE_MEGABYTES = 100

/** `fetch` would tidy the path first. Each has a connection of its own: one that lay idle may end just as it's used again. */
async function sendAsIs(port: number, options: RequestOptions, body: string | Buffer = '') {
  const sent = request({ host: '127.0.0.1', port, agent: false, ...options })
  sent.end(body)
  const [reply] = (await once(sent, 'response')) as [IncomingMessage]
  return { status: reply.statusCode ?? 0, text: await text(reply) }
}

/**
 * Every object of the store by its key. Base64 keeps bytes that are no text comparable, such as an
 * uploaded file.
 */
async function readAll(config: SpacesConfig) {
  const objects = new Map<string, string>()
  for (const { objectKey: Key } of await listPrefix(config, '')) {
    const { Body } = await getClient(config).send(new GetObjectCommand({ Bucket: config.bucket, Key }))
    objects.set(Key, (await Body?.transformToString('base64')) ?? '')
  }
  return objects
}

// Each request adds 100 ms to the two minutes allowed: the usual 400 get 160 seconds.
test('whatever is tried, everyone gets the told answer and nobody what is another one’s', {
  timeout: 120_000 + REQUESTS * 100,
}, async () => {
  const { settings, config } = await startTestStore()
  const server = await startControlPlaneProcess({ ...TEST_KEYS, ...settings })
  const { origin } = server

  const device = await registerDevice(origin)
  const { body: share } = await device.send('POST', '/v1/share', {
    sizeBytes: 9,
    lifetime: 'unlimited',
    header: 'aGVhZGVy',
  })
  const account = makeAccount()
  await device.send('GET', '/v1/sync/pending', undefined, account)
  const { body: upload } = await ask(`${origin}/v1/sync/upload`, 'POST', {
    headers: account,
    body: { fileName: 'Song.m4a' },
  })
  await fetch(upload.uploadUrl, { method: 'PUT', body: 'a song' })
  await device.send('POST', '/v1/telemetry', usageReport())
  // Whatever is in the store by now has to be there unchanged at the end; whatever comes later
  // counts as added.
  const before = await readAll(config)
  const victim = { device, token: share.token, objectKey: upload.objectKey }

  // The attacker has a valid device and account too, so requests can get past the first checks and
  // still must not reach the victim's things.
  const own = { device: await registerDevice(origin), account: makeAccount() }
  await own.device.send('GET', '/v1/sync/pending', undefined, own.account)
  const faults: string[] = []
  const port = Number(new URL(origin).port)
  let helped = 0
  const attack = async (random: Random) => {
    const { method, path, headers, body, told } = hostileRequest(random, own, victim)
    const { status, text: answer } = await sendAsIs(port, { method, path, ...(headers && { headers }) }, body)
    if (path === '/v1/support' && status === 200) helped++
    // An expected status isn't enough: an answer that names the victim's upload is a fault, too.
    const isTold = told.includes(status) && !answer.includes(victim.objectKey)
    return isTold
      ? null
      : `${method} ${path.slice(0, 100)} ${body?.slice(0, 200)}\n-> ${status} ${answer.slice(0, 200)}`
  }
  /** Not even HTTP as it should be. */
  const babble = async (random: Random) => {
    const babbled = randomRequest(random, ROUTES, [own.device.keyId, 'constructor'])
    const { status } = await sendRaw(port, babbled.text, babbled.isValid ? 60_000 : 50)
    // A valid request must get a status, and one below 500. For a broken one silence will do: null
    // is read as 0, and only 500 or more is a fault.
    const isTold = babbled.isValid ? status !== null && status < 500 : (status ?? 0) < 500
    return isTold ? null : `${babbled.text.slice(0, 400)}\n-> ${status}`
  }
  const send = async (number: number) => {
    const random = seededRandom(SEED, number)
    // The first number drawn picks the kind of request, and the same generator then builds it.
    // Another draw before this one would change every request of a seed.
    const fault = await (random() < 0.1 ? babble : attack)(random)
    if (fault) faults.push(`${number}: ${fault}`)
  }
  const started = performance.now()
  let memory = 0
  // Faults are counted between batches only: 19 let one more batch start, so up to 35 may be
  // listed.
  for (let next = 0; next < REQUESTS && faults.length < 20; next += AT_ONCE) {
    await Promise.all(Array.from({ length: AT_ONCE }, (_, at) => send(next + at)))
    // Read once, after the first batch that starts at a tenth or later. With 400 requests that is
    // the one starting at 48, when 64 have been answered.
    if (memory === 0 && next >= REQUESTS / 10) memory = server.memory()
  }
  const seconds = Math.round((performance.now() - started) / 1000)
  console.log(
    `${REQUESTS} requests in ${seconds} s; the server took ${memory} MB, then ${server.memory()} MB`,
  )
  expect(faults).toEqual([])
  // Exactly five support requests may get through, however many were tried.
  expect(helped).toBe(5)
  expect(server.memory()).toBeLessThan(memory + MORE_MEGABYTES)

  const after = await readAll(config)
  // The key stands on both sides so that a failure names the object. A deleted one reads as
  // undefined and fails as well.
  for (const [key, text] of before) expect([key, after.get(key)]).toEqual([key, text])
  // Requests may leave new objects under these four prefixes only; a new key anywhere else fails
  // the test.
  const added = [...after.keys()].filter(
    (key) => !before.has(key) && !/^(accounts|devices|support|signups)\//.test(key),
  )
  expect(added).toEqual([])
  const headers = { authorization: `Bearer ${TEST_KEYS.CONTROL_PLANE_ADMIN_KEY}` }
  // Only the victim's own report may be counted.
  expect((await ask(`${origin}/v1/telemetry/summary`, 'GET', { headers })).body.summary.reportCount).toBe(1)
})
