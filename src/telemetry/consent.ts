import { isFirstUseComplete } from '../profile/firstUse.ts'
import { isUsageAnalyticsEnabled } from '../settings/switches.ts'
import { readTelemetryState } from './counters.ts'

/** Earlier versions noted nothing of the choice, but setup asked for it. So whoever finished that has chosen. */
const isAnalyticsChoiceMade = () => readTelemetryState().analyticsChoiceMade === true || isFirstUseComplete()

/** Whether anything about the app's use may leave this Mac. The switch alone isn't enough: it's on until setup has asked. */
export const telemetryMaySend = () => isUsageAnalyticsEnabled() && isAnalyticsChoiceMade()
