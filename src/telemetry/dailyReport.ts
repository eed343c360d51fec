import { setImmediate } from 'node:timers/promises'
import { logger } from '../diagnostics/logger.ts'
import { repeat } from '../runtime/repeat.ts'
import { UnreachableError } from '../share/fetchJson.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import type { TelemetryReport } from '../shared/usageReports.ts'
import { telemetryMaySend } from './consent.ts'
import {
  forgetUnanswered,
  getInstallId,
  markTelemetrySent,
  noteUnanswered,
  readTelemetryState,
} from './counters.ts'
import { type CountedLibrary, computeLibrarySnapshot } from './countLibrary.ts'
import { buildTelemetryEnv } from './env.ts'
import { postTelemetryJson, reportTime } from './postTelemetryJson.ts'

const FLUSH_INTERVAL_MS = 24 * 60 * 60 * 1000

/** What is due: the library once a UTC day, and whatever was counted. Null when that's nothing. */
async function buildReport(counted: CountedLibrary): Promise<TelemetryReport | null> {
  const installId = getInstallId()
  const { lastSentDate, counters } = readTelemetryState()
  const reportDate = new Date().toISOString().slice(0, 10)
  const isFirstOfDay = lastSentDate !== reportDate
  const hasCounts = Object.values(counters).some((count) => count > 0)
  if (!isFirstOfDay && !hasCounts) return null
  const snapshot = isFirstOfDay && (await computeLibrarySnapshot(counted))
  return {
    installId,
    reportDate,
    sentAt: reportTime(),
    env: buildTelemetryEnv(),
    ...(snapshot && { snapshot }),
    ...(hasCounts && { events: counters }),
  }
}

async function send(report: TelemetryReport, isInDoubt = false) {
  const { reportDate, env, snapshot, events } = report
  noteUnanswered(report)
  try {
    await postTelemetryJson('/v1/telemetry', report, env.appVersion)
  } catch (error) {
    // It may have arrived the first time, and nobody has said so or otherwise yet.
    if (!isInDoubt || !(error instanceof UnreachableError)) forgetUnanswered()
    throw error
  }
  markTelemetrySent(reportDate, events)
  const eventKeys = Object.keys(events ?? {})
  logger.info('telemetry.flush_ok', { reportDate, includeSnapshot: snapshot !== undefined, eventKeys })
}

async function flush(counted: CountedLibrary) {
  try {
    if (!telemetryMaySend()) return
    // At the start the window is opened next, and counting a large library would hold that up.
    await setImmediate()
    // The app was quit meanwhile. Sent again as it was, it's dropped if it had arrived, and its counts aren't told twice.
    const { unanswered } = readTelemetryState()
    if (unanswered) await send(unanswered, true)
    const report = await buildReport(counted)
    if (report) await send(report)
  } catch (error) {
    logger.warn('telemetry.flush_failed', { error: errorMessage(error) })
  }
}

let flushing: Promise<void> | undefined

/** Whoever asks while a report is on its way waits for that one: another would tell the same counts again. Never rejects. */
export function flushTelemetryIfNeeded(counted: CountedLibrary) {
  flushing ??= flush(counted).finally(() => {
    flushing = undefined
  })
  return flushing
}

/** Answers how to stop. */
export const startTelemetryScheduler = (counted: CountedLibrary) =>
  repeat(() => void flushTelemetryIfNeeded(counted), FLUSH_INTERVAL_MS)
