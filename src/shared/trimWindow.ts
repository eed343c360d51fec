import { threeDecimals } from './threeDecimals.ts'

/** The part of a recording that plays and is exported. The audio itself is never cut. */
export interface TrimWindow {
  startSeconds: number
  endSeconds: number
}

type Seconds = number | null | undefined

export const MIN_TRIM_SECONDS = 0.5
/** How close a player must be to a time to count as there. */
export const SEEK_EPSILON_SECONDS = 0.01
/** A player reports its time now and then, so the last report may come just short of the end. */
export const END_STOP_MARGIN_SECONDS = 0.05

/** A marker this close to the file's own edge trims nothing. */
const EDGE_SECONDS = 0.05

const between = (low: number, value: number, high: number) => Math.min(Math.max(value, low), high)
const knownDuration = (seconds: Seconds) => (Number.isFinite(seconds) ? Math.max(0, Number(seconds)) : 0)

/** Markers may be older than the file's present length, so both are brought into it. */
export function resolveTrimWindow(durationSeconds: Seconds, start: Seconds, end: Seconds): TrimWindow {
  const duration = knownDuration(durationSeconds)
  const inFile = (marker: Seconds, edge: number) =>
    Number.isFinite(marker) ? between(0, Number(marker), duration) : edge
  const first = inFile(start, 0)
  const second = inFile(end, duration)
  const startSeconds = Math.min(first, second)
  const endSeconds = Math.max(first, second)
  if (endSeconds - startSeconds >= MIN_TRIM_SECONDS || duration < MIN_TRIM_SECONDS) {
    return { startSeconds, endSeconds }
  }
  return startSeconds + MIN_TRIM_SECONDS <= duration
    ? { startSeconds, endSeconds: startSeconds + MIN_TRIM_SECONDS }
    : { startSeconds: Math.max(0, endSeconds - MIN_TRIM_SECONDS), endSeconds }
}

export function effectiveDurationSeconds(durationSeconds: Seconds, start: Seconds, end: Seconds) {
  const { startSeconds, endSeconds } = resolveTrimWindow(durationSeconds, start, end)
  return endSeconds - startSeconds
}

export const hasActiveTrim = (start: Seconds, end: Seconds) => (start ?? end ?? null) !== null

export const clampPositionToTrim = (position: number, { startSeconds, endSeconds }: TrimWindow) =>
  Number.isFinite(position) ? between(startSeconds, position, endSeconds) : startSeconds

const isAt = (seconds: number, target: number) => Math.abs(seconds - target) <= SEEK_EPSILON_SECONDS

/**
 * What a player has to do when it reports its time. Every seek brings another report, so only a playing one is ever
 * moved: one that rests at the end would be sent there for ever.
 */
export function trimTimeUpdate(seconds: number, paused: boolean, window: TrimWindow) {
  const { startSeconds, endSeconds } = window
  if (paused) return { stop: false, seekTo: null, position: clampPositionToTrim(seconds, window) }
  if (seconds >= endSeconds - END_STOP_MARGIN_SECONDS) {
    return { stop: true, seekTo: isAt(seconds, endSeconds) ? null : endSeconds, position: endSeconds }
  }
  if (seconds < startSeconds) return { stop: false, seekTo: startSeconds, position: startSeconds }
  return { stop: false, seekTo: null, position: seconds }
}

/**
 * Where to send a player whose seek ended outside the window, or null. `previous` is the last answer: a player that
 * didn't get there, since its audio ends earlier, isn't asked again.
 */
export function trimSeekCorrection(seconds: number, window: TrimWindow, previous: number | null) {
  const target = clampPositionToTrim(seconds, window)
  return isAt(seconds, target) || (previous !== null && isAt(previous, target)) ? null : target
}

export type TrimMarkers =
  { ok: true; trimStartSeconds: number | null; trimEndSeconds: number | null } | { ok: false; error: string }

const isTime = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0

/** The markers to store for what was asked for, whoever asked. Null stands for the file's own edge. */
export function normalizeTrimMarkers(durationSeconds: Seconds, start: unknown, end: unknown): TrimMarkers {
  if (start === null && end === null) return { ok: true, trimStartSeconds: null, trimEndSeconds: null }
  const refuse = (error: string) => ({ ok: false, error }) as const
  const duration = knownDuration(durationSeconds)
  if (duration < MIN_TRIM_SECONDS) return refuse('Recording is too short to trim')
  if (start !== null && !isTime(start)) {
    return refuse('trimStartSeconds must be a non-negative number or null')
  }
  if (end !== null && !isTime(end)) return refuse('trimEndSeconds must be a non-negative number or null')
  // Without the millionth, 0.2 to 0.7 would be refused for what binary fractions lose.
  if ((end ?? duration) - (start ?? 0) < MIN_TRIM_SECONDS - 1e-6) {
    return refuse(`Trim region must be at least ${MIN_TRIM_SECONDS} seconds`)
  }
  const { startSeconds, endSeconds } = resolveTrimWindow(duration, start, end)
  return {
    ok: true,
    trimStartSeconds: startSeconds <= EDGE_SECONDS ? null : threeDecimals(startSeconds),
    trimEndSeconds: endSeconds >= duration - EDGE_SECONDS ? null : threeDecimals(endSeconds),
  }
}
