import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs'
import { join } from 'node:path'

export type LogLevel = 'debug' | 'info' | 'warn' | 'error'
export type LogFields = Record<string, unknown>
export type LogEntry = { timestamp: string; level: LogLevel; message: string } & LogFields
export type LogErrorListener = (event: string, fields: LogFields) => void

export const LOG_ROTATE_BYTES = 10 * 1024 * 1024

let errorListener: LogErrorListener | null = null
let logFile: string | null = null

/** The event stands last as `message`; a caller's own `message`, mostly an error's text, becomes `detail`. */
export function logEntry(level: LogLevel, event: string, fields: LogFields = {}): LogEntry {
  const { message: detail, ...rest } = fields
  return {
    timestamp: new Date().toISOString(),
    level,
    ...rest,
    ...(detail !== undefined && { detail }),
    message: event,
  }
}

// When whoever started the app closes its end of the pipe, the app goes on without that stream.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})

function write(level: LogLevel, event: string, fields: LogFields = {}) {
  const line = `${JSON.stringify(logEntry(level, event, fields))}\n`
  const stream = level === 'error' ? process.stderr : process.stdout
  stream.write(line)
  if (level === 'error') {
    try {
      errorListener?.(event, fields)
    } catch {
      // The line is out already; a failing listener must not fail its caller.
    }
  }
  if (logFile === null) return
  try {
    appendFileSync(logFile, line)
  } catch {
    logFile = null
  }
}

export const logger = {
  debug: (event: string, fields?: LogFields) => write('debug', event, fields),
  info: (event: string, fields?: LogFields) => write('info', event, fields),
  warn: (event: string, fields?: LogFields) => write('warn', event, fields),
  error: (event: string, fields?: LogFields) => write('error', event, fields),
}

/** Also appends every line to `app.log` in the folder, so that an app started from Finder leaves a log behind. */
export function logToFile(folder: string, rotateBytes = LOG_ROTATE_BYTES) {
  const path = join(folder, 'app.log')
  try {
    mkdirSync(folder, { recursive: true })
    const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0
    if (size > rotateBytes) renameSync(path, join(folder, 'app.1.log'))
    appendFileSync(path, '')
    logFile = path
  } catch {
    logFile = null
  }
  return logFile
}

export function stopLoggingToFile() {
  logFile = null
}

/** One listener is told of every error line. It must not log errors itself. */
export function setLogErrorListener(listener: LogErrorListener | null) {
  errorListener = listener
}

export const redactUdid = (udid: string) => (udid.length > 6 ? `${udid.slice(0, 6)}…` : '******')
