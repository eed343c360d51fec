import type { CrashReport } from './crashReportClient.ts'
import { type LogErrorListener, logEntry } from './logger.ts'
import { keptFields } from './scrubEvent.ts'

/** The failures that somebody should hear of. All others stay in the log. */
const REPORTED_ERROR_EVENTS = [
  'cli.uncaught_error',
  'shell.bootstrap_failed',
  'shell.renderer_load_failed',
  'grouping.refresh.failed',
  'startup.migration_failed',
  'sync.container_watch_error',
  'title.worker_crashed',
  'watch.apple_notes_sync.failed',
  'watch.container_sync.failed',
  'watch.device_sync.failed',
  'watch.fs_error',
  'watch.fs_start_failed',
  'watch.import_fs_error',
  'watch.import_fs_start_failed',
  'watch.phone_transcribe.failed',
  'watch.phone_transcribe.pass_failed',
  'watch.process.failed',
  'watch.run.failed',
  'watch.title_model_unload_failed',
]

const REPORTS_PER_DAY = 50
const HOUR_MS = 3_600_000

/** A failure that comes back every second is told once an hour, and all of them together not too often a day. */
export class ReportLimiter {
  readonly #perDay: number
  readonly #lastAllowed = new Map<string, number>()
  #day = ''
  #today = 0

  constructor(perDay = REPORTS_PER_DAY) {
    this.#perDay = perDay
  }

  /** Whether a report of this kind may go now, which counts it. */
  allow(fingerprint: string, now: number) {
    const day = new Date(now).toISOString().slice(0, 10)
    if (day !== this.#day) {
      this.#day = day
      this.#today = 0
    }
    const last = this.#lastAllowed.get(fingerprint) ?? Number.NEGATIVE_INFINITY
    if (this.#today >= this.#perDay || now - last < HOUR_MS) return false
    this.#lastAllowed.set(fingerprint, now)
    this.#today++
    return true
  }
}

/** What kind of error a text begins with: `TypeError`, `SQLITE_BUSY`. */
export const errorClassOf = (text: unknown) =>
  (typeof text === 'string' &&
    text.trim().match(/^(?:[A-Za-z_][\w.]*?(?:Error|Exception)|[A-Z][A-Z\d_]{2,})\b/)?.[0]) ||
  null

interface ErrorForwarderOptions {
  consented: () => boolean
  home: string
  capture: (report: CrashReport) => void
  limiter?: ReportLimiter
  now?: () => number
}

/** Makes reports of what the log tells. It neither logs nor fails, since the log would tell it of that, too. */
export function createErrorForwarder({
  consented,
  home,
  capture,
  limiter = new ReportLimiter(),
  now = Date.now,
}: ErrorForwarderOptions): LogErrorListener {
  return (event, fields) => {
    try {
      // A report that isn't wanted uses up no allowance.
      if (!REPORTED_ERROR_EVENTS.includes(event) || !consented()) return
      const errorClass = errorClassOf(fields.message) ?? '-'
      if (!limiter.allow(`${event}|${errorClass}`, now())) return
      capture({
        message: event,
        level: 'error',
        fingerprint: [event, errorClass],
        tags: { event, 'error.class': errorClass },
        extra: keptFields(logEntry('error', event, fields), home),
      })
    } catch {}
  }
}
