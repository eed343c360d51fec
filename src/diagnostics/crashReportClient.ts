/** The form in which the crash-report client takes its options. Only the desktop shell loads the client itself. */
export interface CrashReportOptions {
  dsn: string
  release: string
  environment?: string
}

/** A failure told by the log rather than by a crash. */
export interface CrashReport {
  message: string
  level: 'error'
  fingerprint: string[]
  tags: Record<string, string>
  extra: Record<string, unknown>
}
