import { appendFileSync, copyFileSync, mkdirSync, renameSync, truncateSync } from 'node:fs'
import { join } from 'node:path'
import { fileSize } from '../filesystem/fileSize.ts'

export type LogLevel = 'debug' | 'info' | 'warn' | 'error'
export type LogFields = Record<string, unknown>
export type LogEntry = { timestamp: string; level: LogLevel; message: string } & LogFields
export type LogErrorListener = (event: string, fields: LogFields) => void

export const LOG_ROTATE_BYTES = 10 * 1024 * 1024

let errorListener: LogErrorListener | null = null
let logFile: { path: string; rotateBytes: number } | null = null

const isFull = (path: string, rotateBytes: number) => (fileSize(path) ?? 0) > rotateBytes

/** The one older copy that is kept. */
const olderLog = (path: string) => path.replace(/\.log$/, '.1.log')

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

function appendToLog({ path, rotateBytes }: NonNullable<typeof logFile>, line: string) {
  if (isFull(path, rotateBytes)) renameSync(path, olderLog(path))
  appendFileSync(path, line)
}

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
    appendToLog(logFile, line)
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
    logFile = { path, rotateBytes }
    appendToLog(logFile, '')
  } catch {
    logFile = null
  }
  return logFile && path
}

/**
 * For a log that another program holds open, and would go on writing to under any name. Where there's no room for the copy,
 * the log stays as it is.
 */
export function emptyFullLog(path: string, rotateBytes = LOG_ROTATE_BYTES) {
  try {
    if (!isFull(path, rotateBytes)) return
    copyFileSync(path, olderLog(path))
    truncateSync(path)
  } catch {}
}

export function stopLoggingToFile() {
  logFile = null
}

/** One listener is told of every error line. It must not log errors itself. */
export function setLogErrorListener(listener: LogErrorListener | null) {
  errorListener = listener
}

export const redactUdid = (udid: string) => (udid.length > 6 ? `${udid.slice(0, 6)}…` : '******')
