/*
 * Checks the limits of the running server: who may read what, how large a body may be, and what
 * happens to clients that stall, leave or ask too much. Ordinary requests go through the test
 * plane's send. Where a client must misbehave, the tests write raw HTTP to a socket, since they
 * need to stop halfway or not wait for an answer. Those sockets are destroyed by the test or when
 * it finishes, or closed by the server.
 */
import { once } from 'node:events'
import { connect } from 'node:net'
import { text } from 'node:stream/consumers'
import { NoSuchKey } from '@aws-sdk/client-s3'
import { expect, onTestFinished, test } from 'vitest'
import { makeDevice, startTestControlPlane, TEST_KEYS } from '../../test/controlPlane.ts'
import { startControlPlane } from './server.ts'
import { getClient } from './spaces.ts'

/**
 * Pairs each key's setting with a route that it alone should open.
 */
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
    // The name is compared along with the status so that a failure tells which key it was.
    expect([name, await statusWith(plane, key)]).toEqual([name, name === setting ? 200 : 401])
  }
  // A blank setting counts as none: the route answers 503 whatever key is sent, even the very same
  // blank.
  const shut = await startTestControlPlane({ env: { [setting]: ' ' } })
  expect(await statusWith(shut, '')).toBe(503)
  expect(await statusWith(shut, ' ')).toBe(503)
})

test.each([
  ['POST', '/v1/signups', {}, 16_384],
  ['PUT', '/v1/content/help', { authorization: `Bearer ${TEST_KEYS.CONTROL_PLANE_HELP_KEY}` }, 1_048_576],
])(
  'a body that is too large for %s %s is refused with an answer that its sender can read',
  async (...asked) => {
    const [method, path, headers, most] = asked
    const { send } = await startTestControlPlane()
    // 20 MiB is far above both limits, so the refusal comes while the client is still sending. It
    // can read the answer because the server goes on taking in the rest for a while.
    const reply = await send(method, path, { headers, body: Buffer.alloc(20 * 2 ** 20) })
    expect(reply).toMatchObject({ status: 413, body: { error: `The body exceeds ${most} bytes` } })
    // A body of exactly the limit passes the length check, which refuses only what is greater. The
    // 400 then comes from the route, as zero bytes aren't JSON.
    expect((await send(method, path, { headers, body: Buffer.alloc(most) })).status).toBe(400)
  },
)

/** The head of a request whose body is still to come. */
const headOf = (method: string, path: string, headers: Record<string, string> = {}) =>
  [
    `${method} ${path} HTTP/1.1`,
    'Host: localhost',
    'Content-Length: 10000',
    ...Object.entries(headers).map(([name, value]) => `${name}: ${value}`),
    '\r\n',
  ].join('\r\n')

const stranger = { authorization: `Bearer ${'x'.repeat(43)}` }

/** Sends this much of a request and no more, and answers the status that comes all the same. */
async function statusAfter(origin: string, start: string) {
  // A raw socket can stop after the head, though Content-Length promises 10000 bytes more.
  const socket = connect(Number(new URL(origin).port), '127.0.0.1')
  onTestFinished(() => void socket.destroy())
  socket.write(start)
  const [answer] = await once(socket, 'data')
  // The answer begins like "HTTP/1.1 401 Unauthorized", so the second word is the status.
  return Number(String(answer).split(' ')[1])
}

test.each([
  ['PUT', '/v1/content/help', stranger],
  ['POST', '/v1/sync/ack', stranger],
  ['POST', '/v1/share', {}],
  ['POST', '/v1/support', makeDevice().sign('POST', '/v1/support')],
  ['POST', '/v1/telemetry', makeDevice().sign('POST', '/v1/telemetry', '', 0)],
])('nobody has to send %s %s to learn that it will be refused', async (method, path, headers) => {
  const { origin } = await startTestControlPlane()
  // The body never comes. A route that read it before checking the sender would give no answer in
  // time, and the test would hang.
  expect([401, 403]).toContain(await statusAfter(origin, headOf(method, path, headers)))
})

test('who sends a body without its length is told to say it', async () => {
  const { origin } = await startTestControlPlane()
  const head = 'POST /v1/signups HTTP/1.1\r\nHost: localhost\r\nTransfer-Encoding: chunked\r\n\r\n'
  // The body is whole, one chunk of two bytes and the closing chunk, so the 411 is due to the
  // missing length alone.
  expect(await statusAfter(origin, `${head}2\r\n{}\r\n0\r\n\r\n`)).toBe(411)
})

test('who asks on without waiting for the answer is let go, and no answers pile up', async () => {
  const { origin } = await startTestControlPlane()
  const socket = connect(Number(new URL(origin).port), '127.0.0.1')
  const request = 'GET /v1/content/help?app=1.2.0 HTTP/1.1\r\nHost: localhost\r\n\r\n'
  // All the requests go out at once, so the second is there before the first is answered. The
  // server then destroys the socket, and nothing is read from it.
  socket.write(request.repeat(100))
  expect(await text(socket)).toBe('')
})

test('a thousand requests are in hand at a time, also of those who have left, and their places come free', async () => {
  const { origin, store, send } = await startTestControlPlane()
  // Has the form of a token: "u" for an unlimited share and 21 more characters. Anything else
  // would be refused before the store is asked.
  const path = `/v1/share/u${'x'.repeat(21)}`
  let asked = 0
  let answerAll = () => {}
  let answered = Promise.resolve()
  // Stands in front of the store client and never passes a request on. Each one waits for
  // answerAll, then fails in one of two ways by turns, so places must come free after both.
  getClient(store).middlewareStack.add(
    () => async () => {
      const isAway = asked++ % 2 === 0
      await answered
      throw isAway
        ? new Error('The store is away')
        : new NoSuchKey({ message: 'No such link', $metadata: {} })
    },
    { step: 'initialize' },
  )
  // The second time shows that none of the first kept its place.
  for (let time = 0; time < 2; time++) {
    asked = 0
    // The promise runs this function at once, so answerAll belongs to this round before any
    // request is sent.
    answered = new Promise((resolve) => {
      answerAll = resolve
    })
    while (asked < 1000) {
      const sockets = Array.from({ length: 100 }, () => connect(Number(new URL(origin).port), '127.0.0.1'))
      for (const socket of sockets) socket.write(`GET ${path} HTTP/1.1\r\nHost: localhost\r\n\r\n`)
      // Read before anything is awaited, so none of the new requests can have been counted yet.
      const soFar = asked
      // The sockets may be destroyed only once all 100 requests wait at the store; one that was
      // cut off sooner might never take its place.
      await expect.poll(() => asked).toBe(soFar + 100)
      for (const socket of sockets) socket.destroy()
    }
    const error = 'Too many ask at once. Try again in a moment.'
    expect(await send('GET', path)).toMatchObject({ status: 429, body: { error } })
    // OPTIONS is answered before places are counted, so it works even when all are taken.
    expect((await send('OPTIONS', path)).status).toBe(204)
    answerAll()
    // Polled because places come free one after another, and because every other request still
    // meets the store that is away. Only the one that finds no such link gives 404.
    await expect.poll(async () => (await send('GET', path)).status).toBe(404)
  }
})

test('those who send slowly don’t keep the server from ending', async () => {
  const { origin, close } = await startControlPlane({ env: {} })
  // A whole head without its body, half a head, and a connection that says nothing.
  const starts = [headOf('POST', '/v1/signups'), 'POST /v1/signups HTTP/1.1\r\nx-', '']
  for (const start of starts) {
    const socket = connect(Number(new URL(origin).port), '127.0.0.1').on('error', () => {})
    onTestFinished(() => void socket.destroy())
    // Without this wait, close could come before the server has the connection, and the test would
    // show nothing.
    await once(socket, 'connect')
    socket.write(start)
  }
  const started = performance.now()
  await close()
  // The server cuts off what is left after 4000 ms, so 5000 leaves a second to spare. Waiting for
  // its request timeout of 15 seconds would fail here.
  expect(performance.now() - started).toBeLessThan(5000)
})

test('a page of another address may ask, with a key too', async () => {
  const { send } = await startTestControlPlane()
  // Browsers send this preflight without the key, so it must succeed without one.
  const { status, headers } = await send('OPTIONS', '/v1/builds')
  expect(status).toBe(204)
  expect(headers.get('access-control-allow-origin')).toBe('*')
  expect(headers.get('access-control-allow-headers')).toContain('authorization')
})
