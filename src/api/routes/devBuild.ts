/*
 * Gives whoever builds the app two calls: one puts the profile back to its first use, the other
 * files a note with the makers. Both sit behind one gate and turn odd input into a plain default
 * before they act on it.
 */
import { devToolsEnabled } from '../../app/gates.ts'
import { sendTesterNote, TESTER_NOTE_MAX_CHARS, testerNoteLine } from '../../dev/testerNote.ts'
import { resetFirstUseProfile } from '../../profile/startOver.ts'
import { errorMessage } from '../../shared/errorMessage.ts'
import { textOr } from '../../shared/textOr.ts'
import { behindGate } from '../behindGate.ts'
import { readFieldsIfAny } from '../bodies.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall } from '../route.ts'

/** As Start over, but what works on the library goes on, and the window itself begins setup. */
async function resetFirstUse({ server, request, response }: ApiCall) {
  const { keepModels } = await readFieldsIfAny(request)
  server.takes.closeAll()
  server.startOvers++
  // Takes are closed before the profile is reset, and the library is refreshed and listed after
  // it, so the reply goes out once the new listing is there.
  const report = await resetFirstUseProfile({ keepModels: keepModels === true, reason: 'dev' })
  server.library.refresh()
  await server.library.list()
  sendJson(response, 200, { ok: true, ...report })
}

async function fileNote({ request, response }: ApiCall) {
  const { text, context } = await readFieldsIfAny(request)
  const line = testerNoteLine(textOr(text, ''), textOr(context, ''))
  if (!line) return sendError(response, 400, 'The note is empty')
  // The finished line is measured, context included, and an emoji such as 🎸 counts as two.
  if (line.length > TESTER_NOTE_MAX_CHARS) return sendError(response, 413, 'The note is too long')
  try {
    await sendTesterNote(line)
  } catch (error) {
    return sendError(response, 500, errorMessage(error))
  }
  sendJson(response, 200, { ok: true, line })
}

/** For whoever builds the app. A packaged one has none of it. */
export const devBuildRoutes = behindGate(devToolsEnabled, [
  { method: 'POST', path: '/api/dev/reset-first-use', handle: resetFirstUse },
  { method: 'POST', path: '/api/dev/boss-note', leavesProfile: true, handle: fileNote },
])
