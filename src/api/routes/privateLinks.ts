import { listPrivateLinks, revokeStoredPrivateLink } from '../../share/recordingLinks.ts'
import { TOKEN_PATTERN } from '../../shared/privateShare.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'

async function sendLinks({ response, url }: ApiCall) {
  const recordingId = url.searchParams.get('recordingId')?.trim()
  if (!recordingId) return sendError(response, 400, 'recordingId is required')
  sendJson(response, 200, { links: await listPrivateLinks(recordingId) })
}

async function revokeLink({ response, url }: ApiCall) {
  const token = url.searchParams.get('token') ?? ''
  if (!TOKEN_PATTERN.test(token)) return sendError(response, 400, 'token is required')
  const result = await revokeStoredPrivateLink(token)
  if (result.ok) sendJson(response, 200, { ok: true })
  else sendError(response, 502, result.error)
}

/** What becomes of the private links of a recording. */
export const privateLinkRoutes: Route[] = [
  { method: 'GET', path: '/api/private-links', handle: sendLinks },
  { method: 'POST', path: '/api/private-links/revoke', handle: revokeLink },
]
