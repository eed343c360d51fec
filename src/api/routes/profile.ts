import { setTimeout } from 'node:timers/promises'
import { testerMac } from '../../app/gates.ts'
import { isFirstUseComplete } from '../../profile/firstUse.ts'
import { resetFirstUseProfile } from '../../profile/startOver.ts'
import { checkStartup } from '../../profile/startupVerdict.ts'
import { saveWayBack } from '../../profile/wayBack.ts'
import { errorMessage } from '../../shared/errorMessage.ts'
import { endLibraryWork } from '../endLibraryWork.ts'
import { holdLibrarySlice } from '../librarySlice.ts'
import { sendError, sendJson, sendText } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import type { ServerState } from '../serverState.ts'

async function wipeProfile(server: ServerState, snapshotFolderPath: string | null) {
  // Saved whole at the next start.
  server.takes.closeAll()
  server.startOvers++
  try {
    return await resetFirstUseProfile({ keepModels: true, reason: 'start_over', snapshotFolderPath })
  } finally {
    // After a failure it may be either.
    server.firstUseComplete = isFirstUseComplete()
  }
}

/**
 * Back to setup. Whatever works on the library has to end first, or it would write its results into the emptied index.
 * Nothing begins again before setup has ended.
 */
async function startOver({ server, response }: ApiCall) {
  const letSliceWait = holdLibrarySlice()
  const paused = server.hooks.pauseBackgroundWork?.()
  const goOn = () => {
    letSliceWait()
    paused?.resume()
  }
  // A sync pass may hang for half an hour, and by then the user has long gone on working.
  const late = setTimeout(server.restorePauseTimeoutMs, false, { ref: false })
  const isPaused = await Promise.race([Promise.resolve(paused?.whenIdle).then(() => true), late])
  let hasEnded = isPaused && (await endLibraryWork(server.restorePauseTimeoutMs))
  let savedIn: string | null = null
  if (hasEnded) {
    try {
      savedIn = await saveWayBack()
    } catch (error) {
      goOn()
      return sendError(response, 503, errorMessage(error), 'no_copy')
    }
    // That takes seconds with a large library, and other work may have begun meanwhile.
    hasEnded = await endLibraryWork(server.restorePauseTimeoutMs)
  }
  if (!hasEnded) {
    goOn()
    const refusal = 'Pellucrane is finishing the take in hand. Try Start over again in a moment.'
    return sendError(response, 503, refusal)
  }
  try {
    const report = await wipeProfile(server, savedIn)
    // A library of a newer version is this one's now.
    server.startup = checkStartup()
    server.library.refresh()
    sendJson(response, 200, { ok: true, ...report, startup: server.startup })
  } catch (error) {
    // Where the index couldn't be emptied, all is as it was.
    if (server.firstUseComplete) goOn()
    throw error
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
