import { setTimeout } from 'node:timers/promises'
import { getInstallId, incrementTelemetryCounter } from '../src/telemetry/counters.ts'

/** Counts that often, and answers whose install it was for. */
export async function countEvents(times: number) {
  for (let count = 0; count < times; count++) {
    incrementTelemetryCounter('deviceSyncRuns')
    // The other process has to find the file free now and then.
    await setTimeout(4 * Math.random())
  }
  return getInstallId()
}
