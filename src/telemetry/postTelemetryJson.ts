import { askControlPlane } from '../share/askControlPlane.ts'
import { textOr } from '../shared/textOr.ts'
import { telemetryMaySend } from './consent.ts'
import { noteReportTime, readTelemetryState } from './counters.ts'

/**
 * When a report is made. The control plane takes one that isn't later than the last for that one sent again, and drops it,
 * so a clock that was set back doesn't show here.
 */
export function reportTime() {
  const { lastReportAt } = readTelemetryState()
  const earliest = lastReportAt ? Date.parse(lastReportAt) + 1 : 0
  return new Date(Math.max(Date.now(), earliest)).toISOString()
}

/** Resolves once the control plane has taken the report, and rejects when it hasn't. */
export async function postTelemetryJson(path: string, report: { sentAt: string }, appVersion: string) {
  const { ok, status, fields } = await askControlPlane('POST', path, report, {
    headers: { 'x-app-version': appVersion },
    isStillWanted: telemetryMaySend,
  })
  if (!ok) throw new Error(textOr(fields.error, '') || `Telemetry upload failed (${status})`)
  noteReportTime(report.sentAt)
}
