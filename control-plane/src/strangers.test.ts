import { connect } from 'node:net'
import { expect, test } from 'vitest'
import { ask, makeAccount, startTestStore } from '../../test/controlPlane.ts'
import { startControlPlaneProcess } from '../../test/controlPlaneProcess.ts'
import { listPrefix } from './spaces.ts'

// More of them: PELLUCRANE_REQUESTS=10000 npx vitest run control-plane/src/strangers.test.ts
const REQUESTS = Number(process.env.PELLUCRANE_REQUESTS ?? 450)
/** Each has two connections, and the server takes 1,000. */
const AT_ONCE = 450
/** What the flood may have in hand, and leave behind: a newer Node gives hardly anything back. */
const MORE_MEGABYTES = 200

const ROUTES = ['/v1/sync/upload', '/v1/sync/ack', '/v1/share', '/v1/signups', '/v1/device/register']

/** What's sent of a request that never ends. Every other one is huge. */
function startOf(number: number, authorization: string) {
  const path = ROUTES[number % ROUTES.length]
  const head = `POST ${path} HTTP/1.1\r\nHost: x\r\nAuthorization: ${authorization}\r\n`
  const withLength = (bytes: number) => `${head}Content-Length: ${bytes + 1}\r\n\r\n${'x'.repeat(bytes)}`
  if (number % 2) return withLength(2 ** 20)
  const inPieces = `${head}Transfer-Encoding: chunked\r\n\r\n${'1\r\nx\r\n'.repeat(1000)}`
  return [withLength(16_000), inPieces, head, ''][(number / 2) % 4] ?? ''
}

/** Waits until the server has had enough. */
const hold = (port: number, start: string) =>
  new Promise<void>((resolve) => {
    const socket = connect(port, '127.0.0.1', () => socket.write(start))
    socket.on('error', () => {})
    socket.on('close', () => resolve())
    socket.resume()
  })

test('strangers fill neither the memory nor the store, however many keys they make up and however slowly they send', {
  timeout: 120_000 + REQUESTS * 100,
}, async () => {
  const { settings, config } = await startTestStore()
  const server = await startControlPlaneProcess(settings)
  const port = Number(new URL(server.origin).port)
  const tryToStore = async () => {
    // A connection that lay idle may end just as it's used again.
    const headers = { ...makeAccount(), connection: 'close' }
    const body = { fileName: 'Film.mp4' }
    const upload = await ask(`${server.origin}/v1/sync/upload`, 'POST', { headers, body })
    if (upload.status === 200) await fetch(upload.body.uploadUrl, { method: 'PUT', body: 'a film' })
    return headers.authorization
  }
  // Before as many have asked at once, it isn't warm yet.
  await Promise.all(Array.from({ length: AT_ONCE }, tryToStore))
  const before = server.memory()
  let most = before
  const watch = setInterval(() => {
    most = Math.max(most, server.memory())
  }, 500)
  for (let next = 0; next < REQUESTS; next += AT_ONCE) {
    const flood = Array.from({ length: AT_ONCE }, async (_, at) =>
      hold(port, startOf(next + at, await tryToStore())),
    )
    await Promise.all(flood)
  }
  clearInterval(watch)
  const after = server.memory()
  console.log(`The server took ${before} MB, then at most ${most} MB, and ${after} MB in the end`)
  expect(Math.max(most, after)).toBeLessThan(before + MORE_MEGABYTES)
  expect(await listPrefix(config, 'sync/')).toEqual([])
})
