import { createHash, createHmac } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout } from 'node:timers/promises'
import S3rver from 's3rver'
import { inTurn } from '../control-plane/src/inTurn.ts'

const BUCKET = 'pellucrane'
/** The only pair that the store knows. */
const KEY_PAIR = 'S3RVER'

const PAGES_MAY_READ =
  '<CORSConfiguration><CORSRule><AllowedOrigin>*</AllowedOrigin><AllowedMethod>GET</AllowedMethod></CORSRule></CORSConfiguration>'

const hmac = (key: string | Buffer, text: string) => createHmac('sha256', key).update(text).digest()

/** Signs the request that arrived once more, as a store does; what was presigned holds for no other. */
function isAsPresigned({ method, url = '', headers }: IncomingMessage) {
  const [path, query = ''] = url.split('?')
  const given = new URLSearchParams(query)
  const fields = query.split('&').filter((field) => !field.startsWith('X-Amz-Signature='))
  const names = given.get('X-Amz-SignedHeaders') ?? ''
  const signed = names.split(';').map((name) => `${name}:${headers[name] ?? ''}\n`)
  const request = [method, path, fields.sort().join('&'), signed.join(''), names, 'UNSIGNED-PAYLOAD'].join(
    '\n',
  )
  const [, ...scope] = (given.get('X-Amz-Credential') ?? '').split('/')
  const digest = createHash('sha256').update(request).digest('hex')
  const text = ['AWS4-HMAC-SHA256', given.get('X-Amz-Date'), scope.join('/'), digest].join('\n')
  const key = scope.reduce<string | Buffer>(hmac, `AWS4${KEY_PAIR}`)
  return hmac(key, text).toString('hex') === given.get('X-Amz-Signature')
}

const objectKeyOf = ({ url = '' }: IncomingMessage) =>
  decodeURIComponent(url.split('?')[0] ?? '').slice(BUCKET.length + 2)

/** Whether the object is as the sender of a conditional write says. */
async function isAsExpected(request: IncomingMessage, store: S3rver['store']) {
  const { headers } = request
  const etag = await store.getMetadata(BUCKET, objectKeyOf(request)).then(
    (found) => found.etag,
    () => null,
  )
  if (headers['if-none-match'] === '*') return etag === null
  return headers['if-match'] === undefined || headers['if-match'] === etag
}

const WRITTEN_WITHIN_MS = 5000

async function isOnDisk(key: string, store: S3rver['store']) {
  const object = await store.getObject(BUCKET, key)
  if (!object) return false
  const digest = createHash('md5')
  for await (const piece of object.content ?? []) digest.update(piece)
  return object.metadata.etag === JSON.stringify(digest.digest('hex'))
}

/** A write is answered before it's on the disk, which takes a moment on a busy machine. The next one would read the old object. */
async function untilWritten(request: IncomingMessage, store: S3rver['store']) {
  const deadline = performance.now() + WRITTEN_WITHIN_MS
  while (performance.now() < deadline && !(await isOnDisk(objectKeyOf(request), store))) await setTimeout(1)
}

/**
 * An object store on this machine. The package takes any signature and any length, knows no conditional writes and shows
 * half-written objects. A real store doesn't, so that's mended here.
 */
export async function startLocalStore(folder: string) {
  const s3rver = new S3rver({
    directory: folder,
    silent: true,
    vhostBuckets: false,
    configureBuckets: [{ name: BUCKET, configs: [PAGES_MAY_READ] }],
  })
  await s3rver.configureBuckets()
  const answer = s3rver.callback()
  const server = createServer((request, response) => {
    const refuse = (status: number, code: string) =>
      response
        .writeHead(status, { 'Content-Type': 'application/xml' })
        .end(`<Error><Code>${code}</Code></Error>`)
    inTurn(`local store ${request.url?.split('?')[0]}`, async () => {
      if (request.url?.includes('X-Amz-Signature=') && !isAsPresigned(request)) {
        refuse(403, 'SignatureDoesNotMatch')
      } else if (request.method === 'PUT' && !(await isAsExpected(request, s3rver.store))) {
        refuse(412, 'PreconditionFailed')
      } else {
        answer(request, response)
      }
      if (!response.closed) await once(response, 'close')
      if (request.method === 'PUT' && response.statusCode === 200) await untilWritten(request, s3rver.store)
    })
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return {
    settings: {
      SYNC_SPACES_ENDPOINT: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
      SYNC_SPACES_BUCKET: BUCKET,
      SYNC_SPACES_KEY: KEY_PAIR,
      SYNC_SPACES_SECRET: KEY_PAIR,
    },
    close: async () => {
      server.closeAllConnections()
      await once(server.close(), 'close')
    },
  }
}
