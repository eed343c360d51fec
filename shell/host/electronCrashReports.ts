import { captureEvent, init } from '@sentry/electron/main'
import type { CrashReport, CrashReportOptions } from '../../src/diagnostics/crashReportClient.ts'

export function startCrashReports(options: CrashReportOptions) {
  init(options)
  return (report: CrashReport) => void captureEvent(report)
}
