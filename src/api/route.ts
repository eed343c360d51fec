import type { IncomingMessage, ServerResponse } from 'node:http'
import type { ServerState } from './serverState.ts'

/** One request as a route gets it. */
export interface ApiCall {
  server: ServerState
  request: IncomingMessage
  response: ServerResponse
  url: URL
  /** The named segments of the route's path, decoded. */
  params: Readonly<Record<string, string>>
}

export interface Route {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** `/api/recordings/:id/audio`: a name stands for exactly one segment. The first route that matches answers. */
  path: string
  handle: (call: ApiCall) => Promise<void> | void
}

/** Compares the raw path and decodes afterwards: an id may hold an encoded slash. */
export function matchPath(pattern: string, pathname: string): Record<string, string> | null {
  const wanted = pattern.split('/')
  const given = pathname.split('/')
  if (wanted.length !== given.length) return null
  const named: [string, string][] = []
  for (const [at, segment] of wanted.entries()) {
    const value = given[at] ?? ''
    if (segment.startsWith(':') && value) named.push([segment.slice(1), value])
    else if (segment !== value) return null
  }
  return Object.fromEntries(named.map(([name, value]) => [name, decodeURIComponent(value)]))
}
