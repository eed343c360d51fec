import { isRecord } from '../shared/isRecord.ts'

interface Answer {
  ok: boolean
  status: number
  /** Empty when the answer is no JSON. */
  fields: Record<string, unknown>
}

/** Why a connection failed says nothing to people; what to do about it does. */
export class UnreachableError extends Error {
  constructor(cause: unknown) {
    super("The server for private links can't be reached. Check your internet connection, then try again.", {
      cause,
    })
  }
}

const PATIENCE_MS = 30_000

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** The sign-in page of a network, or a proxy whose server is away. Neither does what was asked nor knows what is gone. */
const hasAnsweredInItsPlace = ({ ok, status }: Response, text: string) =>
  ok ? text.startsWith('<') : status === 404 && text !== ''

/** Asks a server that answers in JSON or without words, and at once. */
export async function fetchJson(
  address: string,
  request: RequestInit,
  patienceMs = PATIENCE_MS,
): Promise<Answer> {
  try {
    const reply = await fetch(address, { ...request, signal: AbortSignal.timeout(patienceMs) })
    const text = (await reply.text()).trim()
    const body = parse(text)
    if (!isRecord(body) && hasAnsweredInItsPlace(reply, text)) {
      throw new Error(`Something else answered in its place (${reply.status})`)
    }
    return { ok: reply.ok, status: reply.status, fields: isRecord(body) ? body : {} }
  } catch (cause) {
    throw new UnreachableError(cause)
  }
}

/** In the server's own words, where it has any. */
export const refusalOf = ({ status, fields }: Answer, what: string) =>
  (typeof fields.error === 'string' && fields.error) || `${what} (${status}).`
