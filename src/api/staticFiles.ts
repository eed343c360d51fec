import { createHash } from 'node:crypto'
import { readFileSync, statSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { basename, extname, join, normalize, resolve } from 'node:path'
import { repoRoot } from '../filesystem/repoRoot.ts'

const MIME_TYPES = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.css', 'text/css; charset=utf-8'],
  ['.json', 'application/json; charset=utf-8'],
  ['.svg', 'image/svg+xml'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.ico', 'image/x-icon'],
  ['.woff', 'font/woff'],
  ['.woff2', 'font/woff2'],
  ['.map', 'application/json; charset=utf-8'],
])

export const contentTypeFor = (path: string) =>
  MIME_TYPES.get(extname(path).toLowerCase()) ?? 'application/octet-stream'

/** Where the window's build puts the page. */
export const WEB_DIST_DIR = join(repoRoot(import.meta.url), 'web', 'dist')

function isFile(path: string) {
  try {
    return statSync(path).isFile()
  } catch {
    return false
  }
}

function readOrNull(path: string) {
  try {
    return readFileSync(path)
  } catch {
    return null
  }
}

/** Windows share one storage, wherever the library lies: what they keep there for one of their own goes by its name. */
function nameLibrary(page: Buffer) {
  const { PELLUCRANE_HOME: home } = process.env
  if (!home) return page
  const name = createHash('sha256').update(resolve(home)).digest('hex').slice(0, 16)
  return Buffer.from(page.toString('utf8').replace('<html', `<html data-library="${name}"`))
}

/** Answers with a file of the page, or with the page itself where the path names one of its screens. */
export function tryServeStatic(response: ServerResponse, pathname: string, folder = WEB_DIST_DIR) {
  // From the root there is no way up, so no `..` leads out of the folder.
  const path = join(folder, normalize(`/${decodeURIComponent(pathname)}`))
  const file = isFile(path) ? path : join(folder, 'index.html')
  const found = readOrNull(file)
  if (!found) return false
  const type = contentTypeFor(file)
  const content = type.startsWith('text/html') ? nameLibrary(found) : found
  response.writeHead(200, {
    'Content-Type': type,
    // In another page's frame, that page could lay its own buttons over these.
    ...(type.startsWith('text/html') && { 'Content-Security-Policy': "frame-ancestors 'none'" }),
    'Content-Length': content.length,
    // A new build names its other files anew, and is found through this one.
    'Cache-Control': basename(file) === 'index.html' ? 'no-store' : 'private, max-age=3600',
  })
  response.end(content)
  return true
}
