import { showTestMode } from '../../app/gates.ts'
import { logger } from '../../diagnostics/logger.ts'
import { writeLibraryHorizon } from '../../processing/libraryHorizon.ts'
import { isFirstUseComplete, markFirstUseComplete, markFirstUsePending } from '../../profile/firstUse.ts'
import { readProfileStamp } from '../../profile/stamp.ts'
import { libraryPercentChoice } from '../../shared/libraryPercents.ts'
import { recordAnalyticsChoice } from '../../telemetry/analyticsChoice.ts'
import { isSetupScreen, PAGE_FUNNEL_STEPS } from '../../telemetry/funnelSteps.ts'
import {
  countFunnelError,
  markFunnelStep,
  noteSetupComplete,
  noteSetupScreenShown,
} from '../../telemetry/setupFunnel.ts'
import { touchSyncedStore } from '../../voice-memos/syncedStore.ts'
import { readFieldsIfAny } from '../bodies.ts'
import { acceptFirstUseEvent } from '../firstUseLog.ts'
import { acceptShowEvent } from '../firstUseShowLog.ts'
import { startLibrarySliceAfterSetup } from '../librarySlice.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import type { ServerState } from '../serverState.ts'

/**
 * A profile whose setup has begun has its name and its models before the last step. The next start would take it for one
 * that was set up long ago.
 */
function holdInSetup({ startup, firstUseComplete }: ServerState) {
  if (startup.kind === 'ok' && !firstUseComplete && !readProfileStamp()?.firstUsePending)
    markFirstUsePending()
}

async function logFirstUse({ server, request, response }: ApiCall) {
  const accepted = acceptFirstUseEvent(await readFieldsIfAny(request))
  if (!accepted.ok) return sendError(response, accepted.status, accepted.error)
  const { event, fields } = accepted
  logger.info(event, fields)
  if (event === 'first_use.step') {
    holdInSetup(server)
    if (isSetupScreen(fields.step)) noteSetupScreenShown(fields.step)
    // The screen before it asked for access to Voice Memos.
    if (fields.step === 'notes') markFunnelStep(touchSyncedStore().readable ? 'fda.granted' : 'fda.skipped')
  }
  sendJson(response, 200, { ok: true })
}

/** Background work begins here, so what it goes by is written first. */
async function completeFirstUse({ server, request, response }: ApiCall) {
  const percent = libraryPercentChoice((await readFieldsIfAny(request)).libraryPercent)
  // A second window may end the same setup later. What was recorded in between is new all the same.
  if (!isFirstUseComplete()) writeLibraryHorizon()
  markFirstUseComplete()
  server.firstUseComplete = true
  noteSetupComplete()
  // What it sends may take as long as the network does.
  recordAnalyticsChoice(server)
  server.hooks.onFirstUseComplete?.()
  if (percent !== null) startLibrarySliceAfterSetup(server, percent)
  sendJson(response, 200, { ok: true, firstUseComplete: true })
}

async function noteInFunnel({ request, response }: ApiCall) {
  const { step, errorStep, code } = await readFieldsIfAny(request)
  const pageStep = PAGE_FUNNEL_STEPS.find((known) => known === step)
  if (pageStep) markFunnelStep(pageStep)
  else if (isSetupScreen(errorStep) && typeof code === 'string') countFunnelError(errorStep, code)
  else return sendError(response, 400, 'Unknown funnel step')
  sendJson(response, 200, { ok: true })
}

async function logShow({ request, response }: ApiCall) {
  const accepted = acceptShowEvent(await readFieldsIfAny(request), showTestMode())
  if (!accepted.ok) return sendError(response, accepted.status, accepted.error)
  logger.info(accepted.event, accepted.fields)
  sendJson(response, 200, { ok: true })
}

export const setupRoutes: Route[] = [
  { method: 'POST', path: '/api/first-use/log', handle: logFirstUse },
  { method: 'POST', path: '/api/first-use/complete', handle: completeFirstUse },
  { method: 'POST', path: '/api/funnel', handle: noteInFunnel },
  { method: 'POST', path: '/api/show/log', handle: logShow },
]
