import { readBinaryBody } from './bodies.ts'
import { sendError } from './replies.ts'
import type { ApiCall } from './route.ts'
import { sanitizeShareFilename } from './shareFilename.ts'
import { parseShareRange, type ShareRange } from './shareRange.ts'

/** What the window wants to hand on. */
export interface ShareRequest {
  filename: string
  /** Empty when the request names no recording. */
  recordingId: string
  /** The part to cut from the recording's own file; null when the sound was sent. */
  range: ShareRange | null
  /** The range is what the recording's trim leaves of it, and goes by the recording's own name. */
  isTrim: boolean
  /** The sound that was sent. */
  body: Buffer
}

/** Null when the request was refused, which it's told by then. */
export async function readShareRequest(
  { request, response, url: { searchParams: query } }: ApiCall,
  what: 'share' | 'video' | 'audio',
): Promise<ShareRequest | null> {
  const refuse = (error: string) => {
    sendError(response, 400, error)
    return null
  }
  const isTrim = query.get('trim') === '1'
  // A trim may leave less of a recording than the shortest part that can be chosen for sharing.
  const range = parseShareRange(query, isTrim ? 0 : undefined)
  if (range.kind === 'invalid') return refuse(range.error)
  const asked = {
    filename: sanitizeShareFilename(query.get('filename')),
    recordingId: query.get('recordingId')?.trim() ?? '',
    isTrim,
  }
  if (range.kind === 'range') {
    // Whatever was sent along is of no use, but its sender waits until it's taken.
    request.resume()
    const { startSeconds, endSeconds } = range
    return { ...asked, range: { startSeconds, endSeconds }, body: Buffer.alloc(0) }
  }
  const body = await readBinaryBody(request)
  return body.length ? { ...asked, range: null, body } : refuse(`Empty ${what} body`)
}
