import { appVersion } from '../app/buildInfo.ts'
import { logger } from '../diagnostics/logger.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { FunnelReport } from '../shared/usageReports.ts'
import { telemetryMaySend } from './consent.ts'
import { getInstallId, readTelemetryState } from './counters.ts'
import { readFunnelState, writeFunnelState } from './funnelState.ts'
import { postTelemetryJson, reportTime } from './postTelemetryJson.ts'

/** Long enough for one report to tell of several steps, and short enough for who gives up on the first day. */
const SEND_DELAY_MS = 15_000

/** Whether nothing of the funnel is sent. Its steps are still noted. */
export const isFunnelOffline = () => process.env.PELLUCRANE_FUNNEL_OFFLINE === '1'

export function funnelPayload({ steps, errors, librarySize, setupQuit } = readFunnelState()): FunnelReport {
  return {
    installId: getInstallId(),
    sentAt: reportTime(),
    appVersion: appVersion(),
    firstSeen: readTelemetryState().installCreatedAt.slice(0, 10),
    steps,
    errors,
    ...(librarySize && { librarySize }),
    ...(setupQuit && { setupQuit }),
  }
}

async function sendUnsent() {
  const state = readFunnelState()
  try {
    if (!state.unsent || !telemetryMaySend()) return
    const report = funnelPayload(state)
    await postTelemetryJson('/v1/telemetry/funnel', report, report.appVersion)
    if (readFunnelState() === state) writeFunnelState({ ...state, unsent: false })
  } catch (error) {
    logger.debug('funnel.unsent', { message: errorMessage(error) })
  }
  // What came meanwhile found this send on its way, and had none of its own.
  if (readFunnelState() !== state && readFunnelState().unsent) scheduleFunnelSend()
}

let timer: NodeJS.Timeout | undefined
let sending: Promise<void> | undefined

/** Sends the whole funnel, unless the control plane has it. Never rejects. */
export async function sendFunnelNow() {
  clearTimeout(timer)
  timer = undefined
  if (isFunnelOffline()) return
  sending ??= sendUnsent().finally(() => {
    sending = undefined
  })
  await sending
}

export function scheduleFunnelSend() {
  if (!isFunnelOffline()) timer ??= setTimeout(sendFunnelNow, SEND_DELAY_MS).unref()
}
