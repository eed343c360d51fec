import type { IncomingHttpHeaders } from 'node:http'
import { isRecord } from '../../src/shared/isRecord.ts'
import type { ControlPlane } from './plane.ts'

/** One request as a route gets it. */
export interface Call {
  plane: ControlPlane
  method: string
  /** Path and query as they were sent, which is what a device signs. */
  target: string
  query: URLSearchParams
  /** The named segments of the route's path, decoded. */
  params: Readonly<Record<string, string>>
  headers: IncomingHttpHeaders
  /** Takes in the body. Whoever asks is checked before that, as far as it can be done without. */
  readBody: () => Promise<Buffer>
  /** Of whoever asks, as far as it can be known. */
  address: string
}

export interface Reply {
  status: number
  /** Sent as JSON; without one the answer is empty. */
  body?: unknown
  headers?: Record<string, string>
}

export interface Route {
  method: 'GET' | 'POST' | 'PUT'
  /** `/v1/share/:token/stats`: a name stands for exactly one segment. */
  path: string
  /** For the few routes that are sent more than some fields. */
  maxBodyBytes?: number
  handle: (call: Call) => Promise<Reply> | Reply
}

/** Null for a body that isn't JSON: whatever checks the fields refuses that, too. */
export async function jsonBody({ readBody }: Call): Promise<unknown> {
  const body = await readBody()
  try {
    return JSON.parse(body.toString('utf8'))
  } catch {
    return null
  }
}

/** The fields of a JSON body. One that is no object has none. */
export async function jsonFields(call: Call): Promise<Record<string, unknown>> {
  const body = await jsonBody(call)
  return isRecord(body) ? body : {}
}
