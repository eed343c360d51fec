import { isFirstUseComplete } from '../profile/firstUse.ts'
import { isUsageAnalyticsEnabled } from '../settings/switches.ts'
import { readTelemetryState } from './counters.ts'

/** Who finished setup before the choice was noted made it there, and their switch stands. */
const isAnalyticsChoiceMade = () => readTelemetryState().analyticsChoiceMade === true || isFirstUseComplete()

/** Whether anything about the app's use may leave this Mac. The switch alone isn't enough: it's on until setup has asked. */
export const telemetryMaySend = () => isUsageAnalyticsEnabled() && isAnalyticsChoiceMade()
