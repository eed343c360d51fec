import { ffmpegBin } from '../runtime/binaries.ts'
import { runChild } from '../runtime/runChild.ts'
import { threeDecimals } from '../shared/threeDecimals.ts'

/** What a loose file says about itself. */
export interface FileFacts {
  durationSeconds: number | null
  /** ISO-8601 in UTC. */
  createdAt: string | null
}

const PROBE_TIMEOUT_MS = 3000

/** Encoders that know no date write one near 1904 or 1970. */
const FIRST_BELIEVABLE_YEAR = 1990

function believableDate(text: string | undefined) {
  const date = new Date(text ?? '')
  return date.getUTCFullYear() >= FIRST_BELIEVABLE_YEAR ? date.toISOString() : null
}

/** Reads ffmpeg's description of a file. The file's own date comes before those of its tracks. */
export function parseFileFacts(description: string): FileFacts {
  const [, hours, minutes, seconds] = /Duration: (\d+):(\d{2}):(\d{2}(?:\.\d+)?)/.exec(description) ?? []
  const duration = Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)
  return {
    durationSeconds: duration > 0 ? threeDecimals(duration) : null,
    createdAt: believableDate(/creation_time *:\s*(\S+)/.exec(description)?.[1]),
  }
}

/** Never fails: a file that ffmpeg can't describe in time has nothing to say. */
export async function probeFileFacts(path: string): Promise<FileFacts> {
  const unknown = { durationSeconds: null, createdAt: null }
  try {
    // Without an output ffmpeg describes the input and then complains, so its exit code says nothing.
    const { stderr, timedOut } = await runChild(ffmpegBin(), ['-hide_banner', '-i', path], {
      timeoutMs: PROBE_TIMEOUT_MS,
    })
    return timedOut ? unknown : parseFileFacts(stderr)
  } catch {
    return unknown
  }
}

const YEAR = '(?<year>199\\d|20\\d\\d)'
const MONTH = '(?<month>0[1-9]|1[0-2])'
const DAY = '(?<day>0[1-9]|[12]\\d|3[01])'
const YEAR_FIRST = new RegExp(`(?<!\\d)${YEAR}[-_.]?${MONTH}[-_.]?${DAY}(?!\\d)`)
const MONTH_FIRST = new RegExp(`(?<!\\d)${MONTH}[-_.]${DAY}[-_.]${YEAR}(?!\\d)`)

/** The day that a file name carries, at noon: times in names are mostly local and don't say so. */
export function dateFromFileName(name: string) {
  const { year, month, day } = (YEAR_FIRST.exec(name) ?? MONTH_FIRST.exec(name))?.groups ?? {}
  if (year === undefined) return null
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day), 12))
  // 31 April would become 1 May.
  return date.getUTCDate() === Number(day) ? date.toISOString() : null
}

/** The name comes first: it was written at the time, while an export may reset the date inside the file. */
export const bestRecordedAt = (name: string, { createdAt }: Pick<FileFacts, 'createdAt'>) =>
  dateFromFileName(name) ?? createdAt
