import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { startTestControlPlane } from '../../test/controlPlane.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { writeSettings } from '../settings/settings.ts'
import { PHONE_SYNC_SUBDIR, pollDeviceSync } from './deviceSync.ts'

const importFolder = join(WORKBENCH_HOME, 'Imports')
const folder = join(importFolder, PHONE_SYNC_SUBDIR)
const ACCOUNT_KEY = randomBytes(32).toString('base64url')

beforeEach(() => {
  mkdirSync(importFolder)
  writeSettings({ deviceSyncEnabled: true, importFolderPath: importFolder })
  vi.stubEnv('PELLUCRANE_ACCOUNT_KEY', ACCOUNT_KEY)
})

afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(importFolder, { recursive: true, force: true })
})

/** A control plane that answers as told, and the requests it got. */
async function answerWith(answers: Record<string, { status?: number; body?: string; cutOff?: boolean }>) {
  const requests: { path: string; headers: IncomingMessage['headers']; body: string }[] = []
  const server = createServer(async (request, response) => {
    const path = request.url ?? ''
    const asked = { path, headers: request.headers, body: await text(request) }
    const isRegistration = path === '/v1/device/register'
    if (!isRegistration) requests.push(asked)
    const { status = 200, body = '{}', cutOff } = answers[path] ?? { status: isRegistration ? 200 : 404 }
    response.writeHead(status, { 'Content-Length': Buffer.byteLength(body) })
    if (!cutOff) return response.end(body)
    response.write(body.slice(1), () => response.destroy())
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close())
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  return { origin, requests }
}

test('what the phone sent lies in the import folder, and nowhere else any more', async () => {
  const { origin, send } = await startTestControlPlane()
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  const sound = randomBytes(300_000)
  const askToSend = () =>
    send('POST', '/v1/sync/upload', {
      headers: { authorization: `Bearer ${ACCOUNT_KEY}` },
      body: { fileName: 'On the bus.m4a', sizeBytes: sound.length },
    })
  expect((await askToSend()).status).toBe(403)
  expect(await pollDeviceSync()).toMatchObject({ skipped: false, downloaded: 0, failed: 0 })
  const { body: upload } = await askToSend()
  await fetch(upload.uploadUrl, { method: 'PUT', body: sound })

  const path = join(folder, upload.objectKey.split('/').at(-1))
  expect(await pollDeviceSync()).toEqual({
    skipped: false,
    downloaded: 1,
    acked: 1,
    failed: 0,
    paths: [path],
  })
  expect(sound.equals(readFileSync(path))).toBe(true)
  expect(await pollDeviceSync()).toMatchObject({ downloaded: 0, acked: 0, paths: [] })
})

test('only what is here as a whole is acknowledged', async () => {
  const { origin, requests } = await answerWith({
    '/whole': { body: 'sound' },
    '/short': { body: 'sou' },
    '/cut': { body: 'sound', cutOff: true },
    '/climbing': { body: 'sound' },
  })
  const item = (name: string, path: string, sizeBytes?: number) => ({
    objectKey: `sync/a/${name}`,
    downloadUrl: `${origin}${path}`,
    sizeBytes,
  })
  const items = [
    item('whole.m4a', '/whole', 5),
    item('unmeasured.m4a', '/whole'),
    item('short.m4a', '/short', 5),
    item('cut.m4a', '/cut'),
    item('gone.m4a', '/gone', 5),
    item('held.m4a', '/never-asked', 4),
    item('half-held.m4a', '/whole', 5),
    item('..', '/climbing', 5),
    { objectKey: 'sync/a/b.m4a' },
    null,
  ]
  const { requests: asked } = await answerWith({
    '/v1/sync/pending': { body: JSON.stringify({ items }) },
    '/v1/sync/ack': {},
  })
  mkdirSync(folder)
  writeFileSync(join(folder, 'held.m4a'), 'held')
  writeFileSync(join(folder, 'half-held.m4a'), 'so')

  expect(await pollDeviceSync()).toMatchObject({ skipped: false, downloaded: 4, acked: 5, failed: 5 })
  expect(readdirSync(folder)).toEqual([
    'half-held.m4a',
    'held.m4a',
    expect.stringMatching(/^recording-\d+\.m4a$/),
    'unmeasured.m4a',
    'whole.m4a',
  ])
  expect(readFileSync(join(folder, 'half-held.m4a'), 'utf8')).toBe('sound')
  const acked = JSON.parse(asked.at(-1)?.body ?? '').objectKeys
  expect(acked).toEqual(
    ['whole.m4a', 'unmeasured.m4a', 'held.m4a', 'half-held.m4a', '..'].map((n) => `sync/a/${n}`),
  )
  expect(asked.every(({ headers }) => headers.authorization === `Bearer ${ACCOUNT_KEY}`)).toBe(true)
  // The link to a file carries its own permission.
  expect(requests.some(({ headers }) => 'authorization' in headers)).toBe(false)
})

test('a watcher that is started beside the app spoils nothing that the app is fetching', async () => {
  const downloads: ServerResponse[] = []
  const server = createServer(({ url, headers }, response) => {
    const item = { objectKey: 'sync/a/take.m4a', downloadUrl: `http://${headers.host}/take`, sizeBytes: 5 }
    if (url !== '/take') return response.end(JSON.stringify({ items: [item] }))
    downloads.push(response.writeHead(200, { 'Content-Length': 5 }))
    response.write(downloads.length === 1 ? 'sou' : 's')
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close())
  vi.stubEnv('PELLUCRANE_API_BASE', `http://127.0.0.1:${(server.address() as AddressInfo).port}`)
  const partial = () => readFileSync(join(folder, 'take.m4a.partial'), 'utf8')

  const first = pollDeviceSync()
  await vi.waitFor(() => expect(partial()).toBe('sou'))
  const second = pollDeviceSync()
  await Promise.race([second, vi.waitFor(() => expect(partial()).toBe('s'))])
  downloads[0]?.end('nd')
  expect(await first).toMatchObject({ downloaded: 1, acked: 1 })
  expect(readFileSync(join(folder, 'take.m4a'), 'utf8')).toBe('sound')
  expect(await second).toMatchObject({ skipped: true, reason: 'already_running' })
})

test.each([
  [{ status: 503 }, { skipped: true, reason: 'sync_not_configured' }],
  [{ status: 401 }, { skipped: false, reason: 'pending_401' }],
  [{ body: '<html>' }, { skipped: false, reason: 'pending_bad_json' }],
  [{ body: '{"items": 7}' }, { skipped: false, downloaded: 0 }],
])('a control plane that answers %j ends the poll', async (answer, result) => {
  const { requests } = await answerWith({ '/v1/sync/pending': answer })
  expect(await pollDeviceSync()).toMatchObject(result)
  expect(requests).toHaveLength(1)
})

test('a control plane without a store has no relay, which is no fault', async () => {
  const { origin } = await startTestControlPlane({ env: { SYNC_SPACES_BUCKET: '' } })
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  expect(await pollDeviceSync()).toMatchObject({ skipped: true, reason: 'sync_not_configured' })
})

test('an answer that breaks off is a failure of the poll', async () => {
  await answerWith({ '/v1/sync/pending': { cutOff: true } })
  await expect(pollDeviceSync()).rejects.toThrow()
})

test('nothing is asked while the relay is off or has no folder', async () => {
  const { requests } = await answerWith({})
  writeSettings({ importFolderPath: join(importFolder, 'gone') })
  expect(await pollDeviceSync()).toMatchObject({ skipped: true, reason: 'no_import_folder' })
  writeSettings({ deviceSyncEnabled: false, importFolderPath: importFolder })
  expect(await pollDeviceSync()).toMatchObject({ skipped: true, reason: 'device_sync_disabled' })
  expect(requests).toEqual([])
  expect(readdirSync(importFolder)).toEqual([])
})
