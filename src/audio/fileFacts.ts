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

/** The very answer for a file that ffmpeg had no chance to describe, which it may have another time. */
export const NOT_PROBED: FileFacts = { durationSeconds: null, createdAt: null }

/** Never fails: null for a file that ffmpeg had no chance to describe in time. */
export async function describeFile(path: string, timeoutMs: number) {
  try {
    // Without an output ffmpeg describes the input and then complains, so its exit code says only that it wasn't killed.
    const { code, stderr, timedOut } = await runChild(ffmpegBin(), ['-hide_banner', '-i', path], {
      timeoutMs,
    })
    return timedOut || code === null ? null : stderr
  } catch {
    return null
  }
}

export async function probeFileFacts(path: string, timeoutMs = PROBE_TIMEOUT_MS) {
  const description = await describeFile(path, timeoutMs)
  return description === null ? NOT_PROBED : parseFileFacts(description)
}
