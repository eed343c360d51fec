import type { ServerResponse } from 'node:http'
import { extname } from 'node:path'
import { SOUND_TYPES } from './browserAudio.ts'

/** A header takes plain letters only. The second name is for those who read it, as browsers do. */
function attachment(filename: string) {
  if (/^[\x20-\x7e]*$/.test(filename)) return `attachment; filename="${filename}"`
  const encoded = encodeURIComponent(filename).replace(
    /['()*]/g,
    (sign) => `%${sign.charCodeAt(0).toString(16)}`,
  )
  return `attachment; filename="${filename.replace(/[^\x20-\x7e]/g, '_')}"; filename*=UTF-8''${encoded}`
}

/** For a machine that has no share sheet: the page hands the file on, or saves it. */
export function sendShareFile(response: ServerResponse, file: Buffer, filename: string) {
  response.writeHead(200, {
    'Content-Type': SOUND_TYPES[extname(filename).toLowerCase()] ?? 'application/octet-stream',
    'Content-Length': file.length,
    'Content-Disposition': attachment(filename),
    'Cache-Control': 'no-store',
  })
  response.end(file)
}
