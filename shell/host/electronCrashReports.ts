import { captureEvent, init } from '@sentry/electron/main'
import type { CrashReport, CrashReportOptions } from '../../src/diagnostics/crashReportClient.ts'

export function startCrashReports(options: CrashReportOptions) {
  // Left to itself the client would open a way from the page into this process.
  init({ ...options, getSessions: () => [] })
  return (report: CrashReport) => void captureEvent(report)
}
