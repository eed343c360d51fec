/*
 * Serves the help words now in force, and passes on a user's support message once its fields have
 * been checked.
 */
import { sendSupportMessage } from '../../help/contactSupport.ts'
import { helpInForce } from '../../help/publishedHelp.ts'
import { validateSupportInput } from '../../shared/supportMessage.ts'
import { readFieldsIfAny } from '../bodies.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'

async function contactSupport({ request, response }: ApiCall) {
  const checked = validateSupportInput(await readFieldsIfAny(request))
  if (!checked.ok) return sendError(response, 400, checked.error)
  // A message that couldn't be delivered is still answered with 200, and the body gives the
  // reason; 400 is kept for input that fails the check.
  sendJson(response, 200, await sendSupportMessage(checked.value))
}

export const helpRoutes: Route[] = [
  {
    method: 'GET',
    path: '/api/help-words',
    handle: ({ response }) => sendJson(response, 200, helpInForce()),
  },
  { method: 'POST', path: '/api/support', handle: contactSupport },
]
