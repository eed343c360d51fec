import { existsSync } from 'node:fs'
import { setTimeout } from 'node:timers/promises'
import { testerMac } from '../../app/gates.ts'
import { logger } from '../../diagnostics/logger.ts'
import { WORKBENCH_INDEX_DB_PATH } from '../../filesystem/paths.ts'
import { isFirstUseComplete } from '../../profile/firstUse.ts'
import { saveSnapshot } from '../../profile/snapshots.ts'
import { resetFirstUseProfile } from '../../profile/startOver.ts'
import { checkStartup } from '../../profile/startupVerdict.ts'
import { errorMessage } from '../../shared/errorMessage.ts'
import { endLibraryWork } from '../endLibraryWork.ts'
import { holdLibrarySlice } from '../librarySlice.ts'
import { sendError, sendJson, sendText } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import type { ServerState } from '../serverState.ts'

/** Words that were typed under a voice memo exist nowhere else, and may be missed the day after. */
async function keepWayBack() {
  if (!existsSync(WORKBENCH_INDEX_DB_PATH)) return
  try {
    await saveSnapshot({ reason: 'daily' })
  } catch (error) {
    // The user has said that it may all go. An index that can't be read is kept as it is.
    logger.warn('start_over.snapshot_failed', { message: errorMessage(error) })
  }
}

async function wipeProfile(server: ServerState) {
  // Saved whole at the next start.
  server.takes.closeAll()
  server.startOvers++
  try {
    return await resetFirstUseProfile({ keepModels: true, reason: 'start_over' })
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
  if (hasEnded) {
    await keepWayBack()
    // That takes seconds with a large library, and other work may have begun meanwhile.
    hasEnded = await endLibraryWork(server.restorePauseTimeoutMs)
  }
  if (!hasEnded) {
    goOn()
    const refusal = 'Pellucrane is finishing the take in hand. Try Start over again in a moment.'
    return sendError(response, 503, refusal)
  }
  try {
    const report = await wipeProfile(server)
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
