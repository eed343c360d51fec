import type { IncomingMessage } from 'node:http'
import { finished } from 'node:stream'
import { isRecord } from '../shared/isRecord.ts'
import { SHARE_BODY_MAX_BYTES } from '../shared/shareBody.ts'

/** Read into memory and taken apart in one go, which nothing else may wait for long. */
const JSON_BODY_MAX_BYTES = 10 * 2 ** 20

/** Answered with 413, whichever route read the body. */
export class BodyTooLargeError extends Error {
  constructor(maxBytes: number) {
    super(`Share body exceeds ${maxBytes} bytes`)
    this.name = 'BodyTooLargeError'
  }
}

const bodiesAhead = new WeakMap<IncomingMessage, Promise<Buffer>>()

/** Reads a body for whoever asks for it later. */
export function readAhead(request: IncomingMessage) {
  const body = readBinaryBody(request)
  // What goes wrong is told to them.
  body.catch(() => {})
  bodiesAhead.set(request, body)
}

/** Rejects as soon as there are more bytes than allowed. What still arrives then is dropped, so that the answer can go out. */
export function readBinaryBody(request: IncomingMessage, maxBytes = SHARE_BODY_MAX_BYTES) {
  const ahead = bodiesAhead.get(request)
  if (ahead) {
    return ahead.then((body) => {
      if (body.length > maxBytes) throw new BodyTooLargeError(maxBytes)
      return body
    })
  }
  return new Promise<Buffer>((resolve, reject) => {
    let chunks: Buffer[] = []
    let size = 0
    request.on('data', (chunk: Buffer) => {
      size += chunk.length
      if (size <= maxBytes) {
        chunks.push(chunk)
        return
      }
      chunks = []
      reject(new BodyTooLargeError(maxBytes))
    })
    finished(request, (error) => (error ? reject(error) : resolve(Buffer.concat(chunks))))
  })
}

/** An empty body reads as an empty object. */
export async function readJsonBody(request: IncomingMessage): Promise<unknown> {
  const text = (await readBinaryBody(request, JSON_BODY_MAX_BYTES)).toString('utf8').trim()
  return text ? JSON.parse(text) : {}
}

/** The fields of a JSON body. One that is no object has none. */
export async function readJsonFields(request: IncomingMessage) {
  const body = await readJsonBody(request)
  return isRecord(body) ? body : {}
}

/** The fields of a JSON body. One that can't be read has none. */
export async function readFieldsIfAny(request: IncomingMessage) {
  try {
    return await readJsonFields(request)
  } catch (error) {
    if (error instanceof SyntaxError) return {}
    throw error
  }
}
