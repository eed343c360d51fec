import { get as getHttp, type IncomingMessage, type RequestOptions } from 'node:http'
import { get as getHttps } from 'node:https'
import { PassThrough } from 'node:stream'

const MOST_REDIRECTS = 20
const REDIRECTS = [301, 302, 303, 307, 308]

/** A line that died while the Mac slept ends only when somebody asks the other side. */
const ASK_AFTER_SILENCE_MS = 60_000

const request = (url: URL, options: RequestOptions) =>
  new Promise<IncomingMessage>((resolve, reject) => {
    const get = url.protocol === 'http:' ? getHttp : getHttps
    get(url, options, resolve)
      // A host with several addresses fails with one error for all, which says nothing itself.
      .on('error', (error) => reject(error instanceof AggregateError ? error.errors[0] : error))
      .setSocketKeepAlive(true, ASK_AFTER_SILENCE_MS)
  })

/**
 * Asks for a file from a byte on, and answers as soon as the headers are there. `fetch` can't be used: it always takes
 * compressed answers, whose length says nothing about the file.
 */
export async function requestFile(url: string, fromByte: number, signal?: AbortSignal) {
  const headers = fromByte > 0 ? { range: `bytes=${fromByte}-` } : {}
  let address = new URL(url)
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    const response = await request(address, { headers, agent: false, ...(signal && { signal }) })
    const { location } = response.headers
    if (!location || !REDIRECTS.includes(response.statusCode ?? 0)) return response
    response.destroy()
    address = new URL(location, address)
  }
  throw new Error(`${url} → redirected too often`)
}

/**
 * The body, which just ends where the line breaks off; `complete` of the response tells. Read from the response itself,
 * whatever came last before the break would be lost.
 */
export function bodyOf(response: IncomingMessage) {
  const body = response.pipe(new PassThrough())
  response.on('error', () => {}).on('close', () => body.end())
  return body
}
