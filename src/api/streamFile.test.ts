import { readdirSync, readlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { streamFile } from './streamFile.ts'

/** Serves one file of this size, whose bytes count up. */
async function serveFile(size: number) {
  const folder = makeTempFolder('pellucrane-stream-')
  const path = join(folder, 'memo.wav')
  writeFileSync(
    path,
    Buffer.alloc(
      size,
      Uint8Array.from({ length: 256 }, (_, at) => at),
    ),
  )
  let failure: unknown
  const server = createServer((incoming, response) => {
    streamFile(incoming, response, path, 'audio/wav').catch((error) => {
      failure = error
    })
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
    removeFolder(folder)
    expect(failure).toBeUndefined()
  })
  const { port } = server.address() as AddressInfo
  return {
    path,
    get: (range?: string, method = 'GET') =>
      fetch(`http://127.0.0.1:${port}/`, { method, headers: range === undefined ? {} : { range } }),
    /** The reply as soon as its headers are there; nothing of the body is read yet. */
    start: () =>
      new Promise<IncomingMessage>((resolve) => {
        request({ port, host: '127.0.0.1' }, resolve).end()
      }),
  }
}

const isOpen = (path: string) =>
  readdirSync('/proc/self/fd').some((fd) => {
    try {
      return readlinkSync(`/proc/self/fd/${fd}`) === path
    } catch {
      return false
    }
  })

test.each([
  [undefined, 200, null, 0, 999],
  ['bytes=0-', 206, 'bytes 0-999/1000', 0, 999],
  ['bytes=500-2000', 206, 'bytes 500-999/1000', 500, 999],
  ['bytes=7-7', 206, 'bytes 7-7/1000', 7, 7],
] as const)('the range %s gets exactly its bytes', async (range, status, contentRange, first, last) => {
  const { get } = await serveFile(1000)
  const length = last - first + 1
  for (const method of ['GET', 'HEAD']) {
    const reply = await get(range, method)
    expect(reply.status).toBe(status)
    expect(reply.headers.get('content-range')).toBe(contentRange)
    expect(reply.headers.get('content-length')).toBe(String(length))
    const body = new Uint8Array(await reply.arrayBuffer())
    expect(body.length).toBe(method === 'GET' ? length : 0)
    if (method === 'GET') expect([body[0], body.at(-1)]).toEqual([first % 256, last % 256])
  }
})

test.each([
  ['bytes=1000-', 'bytes */1000', ''],
  ['bytes=5-3', 'bytes */1000', ''],
  ['bytes=-500', null, 'Malformed Range'],
  ['bytes=0-1,5-9', null, 'Malformed Range'],
  ['bytes= 0-1', null, 'Malformed Range'],
])('the range %s is refused', async (range, contentRange, text) => {
  const { get } = await serveFile(1000)
  const reply = await get(range)
  expect([reply.status, reply.headers.get('content-range'), await reply.text()]).toEqual([
    416,
    contentRange,
    text,
  ])
})

test('an empty file is an empty answer', async () => {
  const { get } = await serveFile(0)
  const reply = await get()
  expect([reply.status, await reply.text()]).toEqual([200, ''])
})

test.runIf(process.platform === 'linux')(
  'a player that leaves in the middle leaves no open file',
  async () => {
    const { path, start } = await serveFile(20_000_000)
    const reply = await start()
    expect(isOpen(path)).toBe(true)
    reply.destroy()
    await expect.poll(() => isOpen(path)).toBe(false)
  },
)

test('a file cut short while it is sent breaks the answer off', async () => {
  const { path, start } = await serveFile(20_000_000)
  const reply = await start()
  truncateSync(path, 1000)
  await expect(reply.toArray()).rejects.toThrow('aborted')
})
