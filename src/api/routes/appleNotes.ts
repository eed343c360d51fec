import { notesAccessSource, requestNotesAccessFrom } from '../../apple-notes/notesAccess.ts'
import { readFieldsIfAny } from '../bodies.ts'
import { sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'

async function askForAccess({ request, response }: ApiCall) {
  const { from } = await readFieldsIfAny(request)
  const result = await requestNotesAccessFrom(notesAccessSource(from))
  if (result.status === 'granted') return sendJson(response, 200, { status: result.status })
  const { status, message } = result
  sendJson(response, status === 'not_authorized' ? 403 : 500, { status, error: message })
}

export const appleNotesRoutes: Route[] = [
  { method: 'POST', path: '/api/apple-notes/access', handle: askForAccess },
]
