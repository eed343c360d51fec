import { open } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'
import { sendText } from './replies.ts'

/** One range, as players ask for it: from a byte on, or from one to another. */
const RANGE_RE = /^bytes=(\d+)-(\d*)$/

/**
 * How long the file was that each address began with. A player that reads on would play the rest of another file as loud
 * noise: that of a take which was encoded meanwhile, or of a recording that Voice Memos has trimmed.
 */
const begunSizes = new Map<string, number>()

/** Sends a file, or the part of it that the request asks for, so that a player can seek in a long recording. */
export async function streamFile(
  request: IncomingMessage,
  response: ServerResponse,
  path: string,
  contentType: string,
) {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    const range = request.headers.range
    const asked = range === undefined ? null : RANGE_RE.exec(range)
    if (range !== undefined && !asked) return sendText(response, 416, 'Malformed Range')
    const first = Number(asked?.[1] ?? 0)
    const last = Math.min(Number(asked?.[2] || Infinity), size - 1)
    const { url = '' } = request
    if (first === 0) begunSizes.set(url, size)
    else if ((begunSizes.get(url) ?? size) !== size) return sendText(response, 410, 'The file has changed')
    if (asked && first > last) {
      response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end()
      return
    }

    const length = last - first + 1
    response.writeHead(asked ? 206 : 200, {
      ...(asked && { 'Content-Range': `bytes ${first}-${last}/${size}` }),
      'Accept-Ranges': 'bytes',
      'Content-Length': length,
      'Content-Type': contentType,
      'Cache-Control': 'private, max-age=3600',
    })
    if (request.method === 'HEAD' || length === 0) {
      response.end()
      return
    }
    const bytes = file.createReadStream({ start: first, end: last, autoClose: false })
    // Players leave in the middle of every seek, and by now there is nobody to tell of a disk that fails.
    const isWhole = await pipeline(bytes, response, { end: false }).then(
      () => bytes.bytesRead === length,
      () => false,
    )
    // After a file that has become shorter, the next answer would be taken for the missing end of this one.
    if (isWhole) response.end()
    else response.destroy()
  } finally {
    await file.close()
  }
}
