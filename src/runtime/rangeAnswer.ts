import type { IncomingHttpHeaders } from 'node:http'

/** What is here already of the file that was asked for. */
interface Held {
  bytes: number
  /** Of the whole file, as far as known. */
  totalBytes: number | null
}

/**
 * What a server's answer means for a file that is here in part: it's whole already, it's another file, there's no file,
 * or the body is the file from the byte `start` on.
 */
export function readRangeAnswer(status: number, headers: IncomingHttpHeaders, held: Held) {
  const range = headers['content-range']?.trim() ?? ''
  if (held.bytes > 0 && status === 416) {
    return Number(/^bytes \*\/(\d+)$/.exec(range)?.[1]) === held.bytes ? 'whole' : 'other-file'
  }
  if (status < 200 || status > 299 || status === 204 || status === 205) return 'no-file'
  // A network that wants a sign-in first answers for the server, with a page. What is here must outlive that.
  if (/^text\/html\b/i.test(headers['content-type'] ?? '')) return 'no-file'
  if (held.bytes > 0 && status === 206) {
    const [, start, total] = /^bytes (\d+)-\d+\/(\d+|\*)$/.exec(range) ?? []
    const totalBytes = total === '*' ? held.totalBytes : Number(total)
    const isSameFile = held.totalBytes === null || held.totalBytes === totalBytes
    return Number(start) === held.bytes && isSameFile ? { start: held.bytes, totalBytes } : 'other-file'
  }
  const length = headers['content-length']
  return { start: 0, totalBytes: length === undefined ? null : Number(length) }
}
