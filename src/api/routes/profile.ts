import { setTimeout } from 'node:timers/promises'
import { testerMac } from '../../app/gates.ts'
import { APP_DISPLAY_NAME } from '../../app/product.ts'
import { endNotesReadings } from '../../apple-notes/syncAppleNotes.ts'
import { isFirstUseComplete } from '../../profile/firstUse.ts'
import { resetFirstUseProfile } from '../../profile/startOver.ts'
import { checkStartup } from '../../profile/startupVerdict.ts'
import { saveWayBack } from '../../profile/wayBack.ts'
import { errorMessage } from '../../shared/errorMessage.ts'
import { endLibraryWork } from '../endLibraryWork.ts'
import { holdLibrarySlice } from '../librarySlice.ts'
import { sendError, sendJson, sendText } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import { recoverTakes } from '../savedTakes.ts'
import type { ServerState } from '../serverState.ts'

async function wipeProfile(server: ServerState, snapshotFolderPath: string | null) {
  // Saved whole afterwards.
  server.takes.closeAll()
  server.startOvers++
  try {
    return await resetFirstUseProfile({ keepModels: true, reason: 'start_over', snapshotFolderPath })
  } finally {
    // After a failure it may be either.
    server.firstUseComplete = isFirstUseComplete()
  }
}

const FINISHING = `${APP_DISPLAY_NAME} is finishing the take in hand. Try Start over again in a moment.`

async function startOverWhenQuiet(call: ApiCall, whenIdle: Promise<unknown> | undefined) {
  const { server, response } = call
  const refuse = (why: string, code?: string) => sendError(response, 503, why, code)
  const hasEnded = () => endLibraryWork(call, server.restorePauseTimeoutMs)
  // A sync pass may hang for half an hour, and by then the user has long gone on working.
  const late = setTimeout(server.restorePauseTimeoutMs, false, { ref: false })
  const isPaused = await Promise.race([Promise.resolve(whenIdle).then(() => true), late])
  if (!isPaused || !(await hasEnded())) return refuse(FINISHING)
  let savedIn: string | null
  try {
    savedIn = await saveWayBack()
  } catch (error) {
    return refuse(errorMessage(error), 'no_copy')
  }
  // The copy takes seconds with a large library, and a sync pass may have begun meanwhile.
  if (!(await hasEnded())) return refuse(FINISHING)
  const report = await wipeProfile(server, savedIn)
  // A library of a newer version is this one's now.
  server.startup = checkStartup()
  server.library.refresh()
  // What was being recorded is saved, and listed once setup has ended.
  void recoverTakes(server)
  sendJson(response, 200, { ok: true, ...report, startup: server.startup })
}

/** Back to setup. Whatever works on the library has to end first, or it would write its results into the emptied index. */
async function startOver(call: ApiCall) {
  const { server } = call
  server.replacedBy = 'start over'
  const letSliceWait = holdLibrarySlice()
  const paused = server.hooks.pauseBackgroundWork?.()
  endNotesReadings()
  try {
    await startOverWhenQuiet(call, paused?.whenIdle)
  } finally {
    server.replacedBy = null
    // Unless the library was emptied, all is as it was. Else nothing begins again before setup has ended.
    if (server.firstUseComplete) {
      letSliceWait()
      paused?.resume()
    }
  }
}

export const profileRoutes: Route[] = [
  { method: 'POST', path: '/api/profile/start-over', handle: startOver },
  {
    method: 'GET',
    path: '/api/profile/tester',
    handle: ({ request, response }) =>
      request.method === 'HEAD'
        ? sendText(response, 404, 'Not Found')
        : sendJson(response, 200, { tester: testerMac() }),
  },
]
