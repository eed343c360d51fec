import type { IncomingMessage } from 'node:http'

const LOOPBACK_HOSTS = ['127.0.0.1', 'localhost', '[::1]', '::1']

/** The name in a Host header, without its port. A header of another form is given back whole, and so matches nothing. */
function hostnameOf(host: string) {
  const lower = host.toLowerCase()
  return /^(\[[^\]]*\]|[^:]*):\d+$/.exec(lower)?.[1] ?? lower
}

/**
 * What a page embeds or plays, its browser asks for without naming it as Origin, and says only that it's from elsewhere. A
 * link that the user follows is no page's business any more.
 */
const isEmbeddedElsewhere = (headers: IncomingMessage['headers']) =>
  headers['sec-fetch-site'] === 'cross-site' && headers['sec-fetch-dest'] !== 'document'

/**
 * Keeps other web pages out. A page open in the user's browser can send requests here too: its browser then names it as
 * Origin, and a name that was pointed at this machine to get round that stands in Host.
 */
export function isSameOriginRequest({ headers }: Pick<IncomingMessage, 'headers'>) {
  const { host, origin } = headers
  if (host === undefined || !LOOPBACK_HOSTS.includes(hostnameOf(host))) return false
  if (origin === undefined) return !isEmbeddedElsewhere(headers)
  return URL.canParse(origin) && LOOPBACK_HOSTS.includes(new URL(origin).hostname.toLowerCase())
}
