import { logger } from '../diagnostics/logger.ts'
import { isUsageAnalyticsEnabled } from '../settings/switches.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { clearTelemetryCounters, markAnalyticsChoiceMade } from './counters.ts'
import type { CountedLibrary } from './countLibrary.ts'
import { flushTelemetryIfNeeded } from './dailyReport.ts'
import { discardFunnelState } from './funnelState.ts'
import { sendFunnelNow } from './sendFunnel.ts'

/** Deletes what was gathered for the next reports, unsent. */
export function dropHeldUsage() {
  discardFunnelState()
  clearTelemetryCounters()
}

/** The end of setup is the user's choice whether anything may be sent. What was held until then goes now, or is deleted. */
export async function recordAnalyticsChoice(counted: CountedLibrary) {
  try {
    markAnalyticsChoiceMade()
    const shared = isUsageAnalyticsEnabled()
    logger.info('telemetry.choice', { shared })
    if (shared) await Promise.all([sendFunnelNow(), flushTelemetryIfNeeded(counted)])
    else dropHeldUsage()
  } catch (error) {
    logger.warn('telemetry.choice_failed', { message: errorMessage(error) })
  }
}
