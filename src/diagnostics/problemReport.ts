import { readFileSync } from 'node:fs'
import { ADDRESSES } from '../shared/buildSettings.ts'
import { cutWithEllipsis } from '../shared/cutText.ts'

const REPORT_LOG_LINES = 200
const MAX_LINE_CHARS = 400

export interface ProblemReportInput {
  appName: string
  appVersion: string
  macosVersion: string | null
  logLines: readonly string[]
}

/** The last lines that say something. None when there is no log to read. */
export function readLogTail(path: string | null, count = REPORT_LOG_LINES) {
  if (path === null) return []
  try {
    const lines = readFileSync(path, 'utf8').split('\n')
    return lines.filter((line) => line.trim()).slice(-count)
  } catch {
    return []
  }
}

export const problemReportSubject = ({ appName, appVersion }: ProblemReportInput) =>
  `${appName} ${appVersion}: a problem`

export function problemReportBody({ appName, appVersion, macosVersion, logLines }: ProblemReportInput) {
  const log = [
    `The last ${logLines.length} lines of the app's log:`,
    ...logLines.map((line) => cutWithEllipsis(line, MAX_LINE_CHARS)),
  ]
  return [
    'What happened, and what did you expect?',
    '',
    '',
    '',
    '---',
    `${appName} ${appVersion}`,
    `macOS ${macosVersion ?? 'unknown'}`,
    '',
    ...(logLines.length > 0 ? log : ['No app log was found.']),
  ].join('\n')
}

/** Opens a letter in the user's own mail program. They see all of it, and it's they who send it. */
export const problemReportMailto = (input: ProblemReportInput, address = ADDRESSES.support) =>
  `mailto:${address}?subject=${encodeURIComponent(problemReportSubject(input))}&body=${encodeURIComponent(problemReportBody(input))}`
