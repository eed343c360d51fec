import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { type AddressInfo, isIP, type Socket } from 'node:net'
import { errorMessage } from '../../src/shared/errorMessage.ts'
import { matchPath } from '../../src/shared/matchPath.ts'
import { log } from './log.ts'
import type { ControlPlane } from './plane.ts'
import { Refusal } from './refusal.ts'
import type { Reply } from './route.ts'
import { ROUTES } from './routeTable.ts'
import { readSpacesConfig } from './spaces.ts'

/** Room for a help request in any script, which is the most that a stranger has to say. */
const MAX_BODY_BYTES = 16 * 2 ** 10

/** For a request to arrive, and for its answer to get on. Whoever is slower would keep its place from others. */
const REQUEST_MS = 15_000
const MAX_CONNECTIONS = 1000

/** Those who are being answered when the server ends have so long to read it. */
const LAST_ANSWERS_MS = 4000

/**
 * Nobody is known here by a cookie, so pages from anywhere may ask: the listener's, the sign-up and the builds page lie
 * elsewhere.
 */
const FOR_EVERY_PAGE = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Headers': 'authorization, content-type',
}

const lengthOf = ({ headers }: IncomingMessage) => Number(headers['content-length'] ?? 0)

async function readWhole(request: IncomingMessage) {
  // Put together at once: thousands of tiny pieces would take many times the room of what they hold.
  const body = Buffer.allocUnsafe(lengthOf(request))
  let size = 0
  // The request lives on when the loop is left: it still has to be answered.
  for await (const chunk of request.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
    size += chunk.copy(body, size)
  }
  return body.subarray(0, size)
}

/** In thousands of tiny pieces, a body takes hundreds of times its size, and long to go through. */
const isInPieces = ({ headers }: IncomingMessage) => headers['transfer-encoding'] !== undefined

/** Behind a proxy every connection is the proxy's, which adds whom it speaks for at the end of a header. */
function addressOf({ headers, socket }: IncomingMessage, env: NodeJS.ProcessEnv) {
  const told = env.CONTROL_PLANE_PROXY === '1' ? String(headers['x-forwarded-for'] ?? '') : ''
  const address = told.split(',').at(-1)?.trim() ?? ''
  return (isIP(address) ? address : (socket.remoteAddress ?? '')).replace(/^::ffff:/, '')
}

/** Work goes on when whoever asked for it has left, so connections alone don't bound it. */
const MAX_IN_HAND = 1000
let inHand = 0

async function takeInHand(work: () => Promise<Reply> | Reply) {
  if (inHand >= MAX_IN_HAND) throw new Refusal(429, 'Too many ask at once. Try again in a moment.')
  inHand++
  try {
    return await work()
  } finally {
    inHand--
  }
}

async function answer(plane: ControlPlane, request: IncomingMessage): Promise<Reply> {
  const { method = '', url: target = '/', headers } = request
  // Once somebody has left, it can't be told any more.
  const address = addressOf(request, plane.env)
  if (method === 'OPTIONS') return { status: 204 }
  if (isInPieces(request)) throw new Refusal(411, 'Content-Length is required')
  const [pathname = '', query] = target.split(/\?(.*)/s)
  for (const route of ROUTES) {
    if (route.method !== method) continue
    const params = matchPath(route.path, pathname)
    if (!params) continue
    const { maxBodyBytes = MAX_BODY_BYTES } = route
    // Told before the store is asked who sends it, since meanwhile the start of the body would be kept.
    if (lengthOf(request) > maxBodyBytes) throw new Refusal(413, `The body exceeds ${maxBodyBytes} bytes`)
    let body: Promise<Buffer> | undefined
    const call = {
      ...{ plane, method, target, params, headers, address },
      query: new URLSearchParams(query),
      readBody: () => (body ??= readWhole(request)),
    }
    return takeInHand(() => route.handle(call))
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
  if (isInPieces(request)) return void request.destroy()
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
  const patience = { requestTimeout: REQUEST_MS, connectionsCheckingInterval: 1000 }
  const latest = new WeakMap<Socket, ServerResponse>()
  const server = createServer(patience, async (request, response) => {
    const { socket } = request
    // Whoever asks on without waiting for the answer would pile up answers here. No browser or proxy does.
    if (latest.get(socket)?.writableFinished === false) return void socket.destroy()
    latest.set(socket, response)
    const reply = await answer(plane, request).catch((error) => replyToFailure(error, request))
    response.setTimeout(REQUEST_MS)
    send(response, reply)
    dropTheRest(request)
  })
  server.maxConnections = MAX_CONNECTIONS
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(port, host, () => resolve())
  })
  return {
    origin: `http://${host}:${(server.address() as AddressInfo).port}`,
    hasStore: plane.store !== null,
    /** Whoever is being answered still gets the answer, but nobody keeps the server from ending. */
    close: () =>
      new Promise<void>((resolve) => {
        const cutOff = setTimeout(() => server.closeAllConnections(), LAST_ANSWERS_MS)
        server.close(() => {
          clearTimeout(cutOff)
          resolve()
        })
      }),
  }
}
