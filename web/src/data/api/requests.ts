import { noteUse } from '../../lib/windowUse.ts'
import { withAppName } from '../appName.ts'
import { serverAnswered, serverMissed } from '../serverContact.ts'

export const UNREACHABLE = withAppName(
  "Can't reach Pellucrane's local API. Start the local API server, or use the desktop app, which brings its own.",
)

interface Sending {
  method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** Bytes go as they are, all else as JSON. */
  body?: object
  /** Of an answer the window still has: where nothing has changed since, the server says only that. */
  knownTag?: string | null | undefined
}

/** What the browser still sends for a page that was closed holds 64 KB; no letter takes more than three bytes. */
const LONGEST_LAST_WORD = 20_000

function jsonBody(value: object) {
  const body = JSON.stringify(value)
  return {
    headers: { 'Content-Type': 'application/json' },
    body,
    keepalive: body.length < LONGEST_LAST_WORD,
  }
}

type Bytes = Uint8Array<ArrayBuffer> | Blob

const bytesBody = (body: Bytes) => ({
  headers: { 'Content-Type': (body instanceof Blob && body.type) || 'application/octet-stream' },
  body,
})

const isBytes = (body: object): body is Bytes => body instanceof Uint8Array || body instanceof Blob

/** Asks the server that this page came from. */
export async function request(path: string, { method = 'GET', body, knownTag }: Sending = {}) {
  try {
    const reply = await fetch(`/api/${path}`, {
      method,
      ...(knownTag && { headers: { 'If-None-Match': knownTag } }),
      ...(body && (isBytes(body) ? bytesBody(body) : jsonBody(body))),
    })
    serverAnswered()
    // What a change sets going is to be seen soon, also where it took minutes to carry it out.
    if (method !== 'GET') noteUse()
    return reply
  } catch {
    serverMissed()
    throw new Error(UNREACHABLE)
  }
}

/** An id may hold a colon or a slash. */
export const recordingPath = (id: string, about: string) => `recordings/${encodeURIComponent(id)}/${about}`

const refusedWith = ({ status }: Response) => `API request failed (${status})`

/** The JSON of a reply of any status; what isn't JSON fails in words that can be shown. */
export async function readApiJson(reply: Response): Promise<unknown> {
  const text = await reply.text()
  if (!text.trim()) throw new Error(reply.ok ? UNREACHABLE : refusedWith(reply))
  try {
    return JSON.parse(text)
  } catch {
    throw new Error(reply.ok ? 'Invalid response from the local API' : refusedWith(reply))
  }
}

export const readDirectly = (reply: Response): Promise<unknown> => reply.json()

/** A reply that isn't JSON then says no more than its status. */
export const readIfJson = (reply: Response): Promise<unknown> => reply.json().catch(() => null)

/** The server's no, in words that can be shown. */
export class RefusedError extends Error {
  /** Where the window does something about it. */
  readonly code: string | null
  readonly status: number

  constructor(message: string, code: string | null, status: number) {
    super(message)
    this.code = code
    this.status = status
  }
}

/** What the user reads when the server gives no reason; the status stands before the full stop of a sentence. */
export const withStatus = (failed: string, { status }: Response) => failed.replace(/\.?$/, ` (${status})$&`)

interface Acceptance<Answer> {
  /** `withStatus` */
  failed: string
  read?: (reply: Response) => Promise<unknown>
  /** Whether a reply of success says what it has to. */
  isWhole?: (answer: Partial<Answer>) => boolean
}

/** The answer of a request that went well. Otherwise an error that says why. */
export async function accept<Answer extends object>(
  reply: Response,
  { failed, read = readApiJson, isWhole = () => true }: Acceptance<Answer>,
) {
  const answer = ((await read(reply)) ?? {}) as Answer & { error?: unknown; code?: unknown }
  if (reply.ok && isWhole(answer)) return answer
  const { error, code } = answer
  throw new RefusedError(
    typeof error === 'string' && error ? error : withStatus(failed, reply),
    typeof code === 'string' ? code : null,
    reply.status,
  )
}

/** For requests whose answer is only whether they were carried out. */
export async function acceptDone(reply: Response, failed: string) {
  await accept<{ ok: boolean }>(reply, { failed, read: readDirectly, isWhole: ({ ok }) => ok === true })
}

/** Null where it isn't answered. */
export async function ask<Answer>(path: string) {
  try {
    const reply = await request(path)
    return reply.ok ? ((await readDirectly(reply)) as Answer) : null
  } catch {
    return null
  }
}
