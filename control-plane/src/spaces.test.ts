/*
 * Drives the store functions against as much of a store as each test needs. Settings, the client
 * cache and presigned addresses need no request at all; reads, writes, listings and updates go to
 * the store from `startTestStore`; a local HTTP server with scripted answers stands in where pages
 * or held-back answers must be forced. Middleware added through `getClient` also acts on the later
 * calls of that test, since these get the same cached client as long as endpoint, bucket and
 * access key id stay the same.
 */
import { createServer, type RequestListener, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout } from 'node:timers/promises'
import { PutObjectCommand } from '@aws-sdk/client-s3'
import { expect, onTestFinished, test } from 'vitest'
import { startTestStore } from '../../test/controlPlane.ts'
import {
  deleteObjectKeys,
  findJsonObject,
  getClient,
  getJsonObject,
  listPrefix,
  loadRecords,
  presignPutUrl,
  putJsonObject,
  readSpacesConfig,
  resetSpacesClientCache,
  type SpacesConfig,
  updateJsonObject,
} from './spaces.ts'

/**
 * The spaces around the endpoint must be trimmed to give CONFIG, and the region is left out, so
 * that `nyc3` comes in by default.
 */
const SETTINGS = {
  SYNC_SPACES_ENDPOINT: ' https://store.example ',
  SYNC_SPACES_BUCKET: 'bucket',
  SYNC_SPACES_KEY: 'key',
  SYNC_SPACES_SECRET: 'secret',
}
const CONFIG: SpacesConfig = {
  endpoint: 'https://store.example',
  region: 'nyc3',
  bucket: 'bucket',
  accessKeyId: 'key',
  secretAccessKey: 'secret',
}

/** A store that answers as it's told to, for the length of the test. */
async function startMadeUpStore(answer: RequestListener): Promise<SpacesConfig> {
  const server = createServer(answer)
  // Port 0 lets the system choose a free one, which is read back from `server.address()` below.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    // `close` alone lets requests in progress run on, and the server would stay up for them.
    server.closeAllConnections()
    server.close()
  })
  return { ...CONFIG, endpoint: `http://127.0.0.1:${(server.address() as AddressInfo).port}` }
}

test('there is a store only when all of its settings are there', () => {
  expect(readSpacesConfig(SETTINGS)).toEqual(CONFIG)
  for (const name of Object.keys(SETTINGS)) {
    // Blank counts as missing, since values are trimmed before they're tested.
    expect(readSpacesConfig({ ...SETTINGS, [name]: ' ' })).toBeNull()
  }
})

test('one client serves a store until another store is asked for', () => {
  const client = getClient(CONFIG)
  // The cache compares endpoint, bucket and access key id; a different secret alone gets the
  // client that's already there.
  expect(getClient({ ...CONFIG, secretAccessKey: 'other' })).toBe(client)
  expect(getClient({ ...CONFIG, bucket: 'other' })).not.toBe(client)
  // One client is kept at a time: asking for the other bucket replaced the first, so this one is
  // new.
  const again = getClient(CONFIG)
  expect(again).not.toBe(client)
  resetSpacesClientCache()
  expect(getClient(CONFIG)).not.toBe(again)
})

test('an upload address is for the bucket’s own host, and holds what was announced and no checksum', async () => {
  // Zero is a length like any other: `presignPutUrl` leaves the header out for undefined, not for
  // 0.
  const url = new URL(await presignPutUrl(CONFIG, 'sync/a b.m4a', 'audio/mp4', 0))
  expect(url.host).toBe('bucket.store.example')
  expect(url.pathname).toBe('/sync/a%20b.m4a')
  expect(url.searchParams.get('X-Amz-SignedHeaders')).toBe('content-length;content-type;host')
  expect(url.searchParams.get('X-Amz-Expires')).toBe('900')
  expect(url.search).not.toMatch(/checksum|crc/i)

  // Without type and length the signature covers the host alone.
  const free = new URL(await presignPutUrl(CONFIG, 'sync/a.m4a'))
  expect(free.searchParams.get('X-Amz-SignedHeaders')).toBe('host')
})

test('what is stored is listed and read back, but not folders and not what lies beside the prefix', async () => {
  const { config } = await startTestStore()
  for (const key of ['telemetry/a.json', 'telemetry/b.json', 'telemetry-funnel/a.json']) {
    await putJsonObject(config, key, { key })
  }
  // Writes the body as it is; `putJsonObject` would turn it into valid JSON, and neither an empty
  // nor a torn record could be made.
  const put = (Key: string, Body: string) =>
    getClient(config).send(new PutObjectCommand({ Bucket: config.bucket, Key, Body }))
  await put('telemetry/empty.json', '')
  await put('telemetry/torn.json', '{"key":')
  expect(await listPrefix(config, 'telemetry/')).toMatchObject(
    ['a', 'b', 'empty', 'torn'].map((name) => ({ objectKey: `telemetry/${name}.json` })),
  )
  // The empty record reads as null and the torn one fails to parse; `loadRecords` leaves out both
  // and goes on.
  expect(await loadRecords(config, 'telemetry/', (stored) => stored)).toEqual([
    { key: 'telemetry/a.json' },
    { key: 'telemetry/b.json' },
  ])
  expect(await getJsonObject(config, 'telemetry/empty.json')).toBeNull()
  await deleteObjectKeys(config, ['telemetry/a.json'])
  // The same missing key fails `getJsonObject` and is null for `findJsonObject`, so callers choose
  // by which one they call.
  await expect(getJsonObject(config, 'telemetry/a.json')).rejects.toThrow()
  expect(await findJsonObject(config, 'telemetry/a.json')).toBeNull()
})

test('many records are read some at a time, and keep the store’s order', async () => {
  const { config } = await startTestStore()
  const numbers = Array.from({ length: 40 }, (_, at) => at)
  // Keys run from 100 to 139, all equally long, so that the store's order by key is also the order
  // of the numbers.
  await Promise.all(numbers.map((at) => putJsonObject(config, `signups/${100 + at}.json`, at)))
  let reading = 0
  let most = 0
  // `loadRecords` gets this same client from the cache, so its reads pass through here.
  getClient(config).middlewareStack.add(
    (next, { commandName }) =>
      async (sent) => {
        if (commandName !== 'GetObjectCommand') return next(sent)
        // Counted before the wait: the first of a batch waits 190 ms and the sixteenth 40 ms, so
        // answers come in reverse.
        most = Math.max(most, ++reading)
        // The later it was asked for, the sooner it's there.
        await setTimeout(200 - 10 * reading)
        return next(sent).finally(() => reading--)
      },
    { step: 'initialize' },
  )
  expect(await loadRecords(config, 'signups/', (stored) => stored)).toEqual(numbers)
  // 40 records make batches of 16, 16 and 8, each awaited whole before the next begins.
  expect(most).toBe(16)
})

test('a listing holds the entries of every page', async () => {
  const entry = (key: string) => `<Contents><Key>${key}</Key><Size>1</Size></Contents>`
  // Pages by the token that asks for them; the first request has none. `a/` is a folder and must
  // not be listed.
  const pages: Record<string, string> = {
    '': `<IsTruncated>true</IsTruncated><NextContinuationToken>next</NextContinuationToken>${entry('a/')}${entry('a/1')}`,
    next: `<IsTruncated>false</IsTruncated>${entry('a/2')}`,
  }
  const config = await startMadeUpStore((request, response) => {
    const token = new URL(request.url ?? '', 'http://store').searchParams.get('continuation-token') ?? ''
    response.end(`<ListBucketResult>${pages[token]}</ListBucketResult>`)
  })
  const facts = { sizeBytes: 1, lastModified: null }
  expect(await listPrefix(config, 'a/')).toEqual([
    { objectKey: 'a/1', ...facts },
    { objectKey: 'a/2', ...facts },
  ])
})

test('nobody waits until the store has answered others', async () => {
  const waiting: ServerResponse[] = []
  const config = await startMadeUpStore((_, response) => {
    // `push` returns the new length, so nothing is answered before the 200th request is in. With a
    // limit of 50 sockets the other 150 would never arrive.
    if (waiting.push(response) === 200) for (const each of waiting) each.end('1')
  })
  const records = Array.from({ length: 200 }, (_, at) => getJsonObject(config, `shares/${at}.json`))
  expect(new Set(await Promise.all(records))).toEqual(new Set([1]))
})

const add = (stored: unknown) => ((stored as number | null) ?? 0) + 1

test('an update whose answer gets lost is made once', async () => {
  const { config } = await startTestStore()
  let writes = 0
  // At this step the error is thrown beneath the client's own retry, which then sends the write
  // again.
  getClient(config).middlewareStack.add(
    (next, { commandName }) =>
      async (sent) => {
        // The store has carried out the write by now; what's lost is the answer to the first one.
        const answer = await next(sent)
        if (commandName !== 'PutObjectCommand' || writes++ > 0) return answer
        throw Object.assign(new Error('The connection broke'), { code: 'ECONNRESET' })
      },
    { step: 'deserialize' },
  )
  expect(await updateJsonObject(config, 'count', add)).toBe(1)
  expect(await getJsonObject(config, 'count')).toBe(1)
  // The second write is the client's repeat, refused because the record exists by then. The update
  // reads again, finds its own id in the metadata and returns the stored 1. Without that id `add`
  // would be applied twice and leave 2.
  expect(writes).toBe(2)
})

test('a bucket that can’t be found is a failure, and not a bucket without the record', async () => {
  const { config } = await startTestStore()
  const elsewhere = { ...config, bucket: 'elsewhere' }
  // A missing bucket has an error name of its own, and `isMissing` accepts `NoSuchKey` alone.
  // Taken for a missing record, it would give null here.
  await expect(findJsonObject(elsewhere, 'count')).rejects.toThrow('bucket does not exist')
  await expect(updateJsonObject(elsewhere, 'count', add)).rejects.toThrow('bucket does not exist')
})

test('updates of one record wait for each other', async () => {
  const { config } = await startTestStore()
  // Were two of them to read the same number and both write, the count would end below 20.
  await Promise.all(Array.from({ length: 20 }, () => updateJsonObject(config, 'count', add)))
  expect(await updateJsonObject(config, 'count', () => undefined)).toBeUndefined()
  expect(await getJsonObject(config, 'count')).toBe(20)
})

test('a hundred updates wait for one record, and the next is refused; other records take theirs', async () => {
  const { config } = await startTestStore()
  let asked = 0
  // `void` makes the answer undefined, so each call is counted and nothing is written.
  const ask = () => updateJsonObject(config, 'busy', () => void asked++)
  // A refusal becomes its status, so that `Promise.all` can show all 120 outcomes in order.
  const updates = Array.from({ length: 120 }, () => ask().catch((error) => error.status))
  expect(await updateJsonObject(config, 'other', add)).toBe(1)
  expect(await Promise.all(updates)).toEqual([...Array(100).fill(undefined), ...Array(20).fill(429)])
  await ask()
  // The 100 accepted and the one after them; for the 20 refused, `change` wasn't called.
  expect(asked).toBe(101)
})
