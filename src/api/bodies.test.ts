/*
 * Sends real requests to a test server whose routes answer with what the body readers gave them.
 * One route returns the length of a binary body, the other two the parsed JSON, once bare and once
 * within answerFailures. So the tests see the limits as a client does, by status and error text.
 */
import { once } from 'node:events'
import { connect } from 'node:net'
import { setTimeout } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { startTestServer } from '../../test/apiServer.ts'
import { answerFailures } from './answerFailures.ts'
import { readBinaryBody, readJsonBody } from './bodies.ts'
import { sendJson } from './replies.ts'
import type { Route } from './route.ts'

const CAP = 2 * 2 ** 20

const routes: Route[] = [
  {
    method: 'POST',
    path: '/api/bytes',
    handle: async ({ request, response }) =>
      sendJson(response, 200, (await readBinaryBody(request, CAP)).length),
  },
  {
    method: 'POST',
    path: '/api/json',
    handle: async ({ request, response }) => {
      // The body has long arrived when a route first looks something up.
      await setTimeout(20)
      sendJson(response, 200, await readJsonBody(request))
    },
  },
  {
    method: 'POST',
    path: '/api/fields',
    handle: answerFailures(400, async ({ request, response }) =>
      sendJson(response, 200, await readJsonBody(request)),
    ),
  },
]

const start = () => startTestServer({ recordings: [], routes })

test.each([
  [CAP, { status: 200, body: CAP }],
  [CAP + 1, { status: 413, body: { error: 'Share body exceeds 2097152 bytes' } }],
  [20 * CAP, { status: 413, body: { error: 'Share body exceeds 2097152 bytes' } }],
])('a body of %i bytes', async (size, expected) => {
  const { ask } = await start()
  const reply = await ask('/api/bytes', { method: 'POST', body: new Uint8Array(size) })
  expect({ status: reply.status, body: await reply.json() }).toEqual(expected)
  // The server still answers after a refusal; a request without a body is read as 0 bytes.
  expect((await ask('/api/bytes', { method: 'POST' })).status).toBe(200)
})

test('who sends too much reads why while still sending', async () => {
  const { port } = await start()
  const socket = connect(port, '127.0.0.1')
  let answer = ''
  socket.on('data', (data) => {
    answer += data
  })
  // Announces 80 MiB, of which the loop sends only 40. The request never ends, so an answer that
  // waited for its end would not come.
  socket.write(`POST /api/bytes HTTP/1.1\r\nHost: localhost\r\nContent-Length: ${40 * CAP}\r\n\r\n`)
  for (let sent = 0; sent < 20; sent++) {
    // Waiting for the drain also gives the socket the chance to hand over the answer between two
    // writes.
    if (!socket.write(new Uint8Array(CAP))) await once(socket, 'drain')
  }
  expect(answer).toMatch(/^HTTP\/1.1 413 /)
  socket.destroy()
})

test.each([
  ['', {}],
  [' \n\t ', {}],
  ['\uFEFF{"a": 1}', { a: 1 }],
  ['[1]', [1]],
])('%j is read as %j', async (body, expected) => {
  const { ask } = await start()
  expect(await (await ask('/api/json', { method: 'POST', body })).json()).toEqual(expected)
})

// The second route turns failures into 400, but a body that is too large is thrown on past it and
// must still come out as 413.
test.each(['/api/json', '/api/fields'])('%s takes JSON of 10 MB and no more', async (path) => {
  const { ask } = await start()
  const send = (body: string) => ask(path, { method: 'POST', body })
  // 10485759 spaces and one digit make exactly 10485760 bytes, which trim down to the JSON text 1.
  // One more space is one byte too many.
  const most = `${' '.repeat(10 * 2 ** 20 - 1)}1`
  expect(await (await send(most)).json()).toBe(1)
  const refused = await send(`${most} `)
  expect([refused.status, await refused.json()]).toEqual([
    413,
    { error: 'Share body exceeds 10485760 bytes' },
  ])
})

test('a letter that arrives in two pieces stays whole', async () => {
  const { ask } = await start()
  const bytes = new TextEncoder().encode('"Lied für Åse"')
  // 0xc3 is the first of the two bytes of ü, so the first piece ends in the middle of that letter.
  // Decoding piece by piece would spoil it.
  const cut = bytes.indexOf(0xc3) + 1
  const body = new ReadableStream<Uint8Array>({
    async start(controller) {
      controller.enqueue(bytes.slice(0, cut))
      // Keeps the two pieces from arriving as one.
      await setTimeout(20)
      controller.enqueue(bytes.slice(cut))
      controller.close()
    },
  })
  // fetch demands duplex 'half' when the body is a stream.
  const init: RequestInit = { method: 'POST', body, duplex: 'half' }
  expect(await (await ask('/api/json', init)).json()).toBe('Lied für Åse')
})
