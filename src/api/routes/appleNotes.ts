/*
 * Asks for permission to control Notes and turns the result into an HTTP answer. Both routes end
 * in `sendAccess`; they differ only in whether the page may say where it asks from.
 */
import {
  type NotesAccessResult,
  notesAccessSource,
  requestAppleNotesAccess,
  requestNotesAccessFrom,
} from '../../apple-notes/notesAccess.ts'
import { readFieldsIfAny } from '../bodies.ts'
import { sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'

function sendAccess({ response }: ApiCall, result: NotesAccessResult) {
  if (result.status === 'granted') return sendJson(response, 200, { status: result.status })
  // Only a refused permission is a 403, as the user can do something about it. Other results, an
  // unsupported platform among them, are a 500 with the message.
  const { status, message } = result
  sendJson(response, status === 'not_authorized' ? 403 : 500, { status, error: message })
}

async function askForAccess(call: ApiCall) {
  const { from } = await readFieldsIfAny(call.request)
  // `from` comes unchecked from the body and may be undefined, so it goes through
  // `notesAccessSource` first.
  sendAccess(call, await requestNotesAccessFrom(notesAccessSource(from)))
}

export const appleNotesRoutes: Route[] = [
  { method: 'POST', path: '/api/apple-notes/access', leavesProfile: true, handle: askForAccess },
  {
    method: 'POST',
    path: '/api/notes/request-access',
    leavesProfile: true,
    handle: async (call) => sendAccess(call, await requestAppleNotesAccess()),
  },
]
