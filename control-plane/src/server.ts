import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { type AddressInfo, isIP } from 'node:net'
import { errorMessage } from '../../src/shared/errorMessage.ts'
import { matchPath } from '../../src/shared/matchPath.ts'
import { log } from './log.ts'
import type { ControlPlane } from './plane.ts'
import { Refusal } from './refusal.ts'
import type { Reply } from './route.ts'
import { ROUTES } from './routeTable.ts'
import { readSpacesConfig } from './spaces.ts'

/** The largest that anyone has to send are help words. */
const MAX_BODY_BYTES = 2 ** 20

/**
 * Nobody is known here by a cookie, so pages from anywhere may ask: the listener's, the sign-up and the builds page lie
 * elsewhere.
 */
const FOR_EVERY_PAGE = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Headers': 'authorization, content-type',
}

async function readBody(request: IncomingMessage) {
  const chunks: Buffer[] = []
  let size = 0
  // The request lives on when the loop is left: it still has to be answered.
  for await (const chunk of request.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size > MAX_BODY_BYTES) throw new Refusal(413, `The body exceeds ${MAX_BODY_BYTES} bytes`)
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

/** Behind a proxy every connection is the proxy's, which adds whom it speaks for at the end of a header. */
function addressOf({ headers, socket }: IncomingMessage, env: NodeJS.ProcessEnv) {
  const told = env.CONTROL_PLANE_PROXY === '1' ? String(headers['x-forwarded-for'] ?? '') : ''
  const address = told.split(',').at(-1)?.trim() ?? ''
  return (isIP(address) ? address : (socket.remoteAddress ?? '')).replace(/^::ffff:/, '')
}

async function answer(plane: ControlPlane, request: IncomingMessage): Promise<Reply> {
  const { method = '', url: target = '/', headers } = request
  if (method === 'OPTIONS') return { status: 204 }
  const [pathname = '', query] = target.split(/\?(.*)/s)
  for (const route of ROUTES) {
    if (route.method !== method) continue
    const params = matchPath(route.path, pathname)
    if (!params) continue
    const body = await readBody(request)
    const address = addressOf(request, plane.env)
    return route.handle({
      ...{ plane, method, target, params, headers, body, address },
      query: new URLSearchParams(query),
    })
  }
  throw new Refusal(404, 'Not found')
}

/** What goes wrong here is told in the log; whoever asked learns only that it did. */
function replyToFailure(error: unknown, request: IncomingMessage): Reply {
  if (error instanceof Refusal) return { status: error.status, body: { error: error.message } }
  if (error instanceof URIError) return { status: 400, body: { error: "The address can't be read" } }
  // Whoever left before the body was whole reads no answer.
  if (!request.complete && request.destroyed) return { status: 400 }
  log('request.failed', { method: request.method, error: errorMessage(error) })
  return { status: 500, body: { error: 'Something went wrong at the control plane. Try again later.' } }
}

const STILL_SENDING_MS = 5000

/** A client may go on sending a body that was refused, and reads the answer only after that. It gets some time to. */
function dropTheRest(request: IncomingMessage) {
  if (request.complete) return
  request.resume()
  setTimeout(() => request.complete || request.destroy(), STILL_SENDING_MS).unref()
}

function send(response: ServerResponse, { status, body, headers }: Reply) {
  const json = body === undefined ? '' : JSON.stringify(body)
  response.writeHead(status, {
    ...FOR_EVERY_PAGE,
    ...(json && {
      'Content-Type': 'application/json; charset=utf-8',
      'Content-Length': Buffer.byteLength(json),
    }),
    'Cache-Control': 'no-store',
    ...headers,
  })
  response.end(json)
}

export interface ControlPlaneOptions {
  port?: number
  host?: string
  env?: NodeJS.ProcessEnv
  now?: () => Date
}

export async function startControlPlane({
  port = 0,
  host = '127.0.0.1',
  env = process.env,
  now = () => new Date(),
}: ControlPlaneOptions = {}) {
  const plane: ControlPlane = { env, store: readSpacesConfig(env), now }
  const server = createServer(async (request, response) => {
    const reply = await answer(plane, request).catch((error) => replyToFailure(error, request))
    send(response, reply)
    dropTheRest(request)
  })
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, host, () => resolve())
  })
  return {
    origin: `http://${host}:${(server.address() as AddressInfo).port}`,
    hasStore: plane.store !== null,
    /** Whoever is being answered still gets the answer. */
    close: () => new Promise<void>((resolve) => server.close(() => resolve())),
  }
}
