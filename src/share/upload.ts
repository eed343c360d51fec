import { request as requestPlain } from 'node:http'
import { request as requestSecure } from 'node:https'
import { UnreachableError } from './fetchJson.ts'

/** For a line that takes nothing more. */
const STALLED_MS = 60_000

/**
 * Puts bytes into the store and answers the status. A long take needs many minutes on a slow line, and fetch gives up
 * after five, however well they go.
 */
export function upload(address: string, bytes: Uint8Array, stalledMs = STALLED_MS) {
  return new Promise<number>((resolve, reject) => {
    const open = address.startsWith('https:') ? requestSecure : requestPlain
    const request = open(address, {
      method: 'PUT',
      // The store's address was made for this type.
      headers: { 'Content-Type': 'application/octet-stream', 'Content-Length': bytes.length },
      timeout: stalledMs,
    })
    request.on('timeout', () => request.destroy(new Error('The upload stalled')))
    request.on('error', (error) => reject(new UnreachableError(error)))
    request.on('response', (response) => {
      response.resume()
      resolve(response.statusCode ?? 0)
    })
    request.end(bytes)
  })
}
