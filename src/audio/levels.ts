import { quietFfmpeg } from './runFfmpeg.ts'

/** How loud each second of a recording is, in dBFS. Empty when it couldn't be measured: nothing is judged by it then. */
export type LevelProfile = readonly number[]

export interface TrimBounds {
  startSeconds: number
  endSeconds: number
}

/** What a telephone passes on, which is enough to understand words. */
export const SPEECH_BAND_LOW_HZ = 300
export const SPEECH_BAND_HIGH_HZ = 3400
/** Stands for the level of digital silence, which has none. */
export const SILENCE_DBFS = -120
export const LEVEL_WINDOW_SECONDS = 1
/** Left around what is kept, since a sound begins before it is loud. */
export const TRIM_PAD_SECONDS = 0.15
/** How far under its loudest second a quiet recording is cut. Without it, words spoken softly would go. */
export const TRIM_PEAK_FLOOR_DB = 25

/** Less than this at an end isn't worth a cut. */
const MIN_CUT_SECONDS = 0.5

const SAMPLE_RATE = 16_000
const LEVEL_KEY = 'lavfi.astats.Overall.RMS_level'
const SPEECH_BAND = [`highpass=f=${SPEECH_BAND_LOW_HZ}`, `lowpass=f=${SPEECH_BAND_HIGH_HZ}`]

export const parseLevelProfile = (printed: string): LevelProfile =>
  printed
    .split(/\r?\n/)
    .filter((line) => line.startsWith(LEVEL_KEY) && line.includes('='))
    .map((line) => Number.parseFloat(line.slice(line.indexOf('=') + 1)))
    .map((level) => (Number.isFinite(level) ? level : SILENCE_DBFS))

/** An abort ends the measurement as a failure does; whoever asked for it knows of the abort. */
async function measureLevels(audioPath: string, band: readonly string[], signal?: AbortSignal) {
  const filters = [
    'aformat=channel_layouts=mono',
    `aresample=${SAMPLE_RATE}`,
    ...band,
    `asetnsamples=n=${SAMPLE_RATE * LEVEL_WINDOW_SECONDS}:p=0`,
    'astats=metadata=1:reset=1',
    `ametadata=print:key=${LEVEL_KEY}:file=-`,
  ]
  const args = ['-i', audioPath, '-af', filters.join(','), '-f', 'null', '-']
  try {
    const { code, stdout } = await quietFfmpeg(args, { signal })
    return code === 0 ? parseLevelProfile(stdout.toString('utf8')) : []
  } catch {
    return []
  }
}

/** How loud a voice could be in each second. */
export const measureSpeechBandLevels = (audioPath: string, signal?: AbortSignal) =>
  measureLevels(audioPath, SPEECH_BAND, signal)

/** How loud each second is, whatever sounds in it. */
export const measureOverallLevels = (audioPath: string, signal?: AbortSignal) =>
  measureLevels(audioPath, [], signal)

/** The length of the recording, up to a second too long; 0 when it couldn't be measured. */
export const profileSeconds = (levels: LevelProfile) => levels.length * LEVEL_WINDOW_SECONDS

export const peakDbfs = (levels: LevelProfile) =>
  levels.reduce((loudest, level) => Math.max(loudest, level), SILENCE_DBFS)

/** The loudest second that a part of the recording touches, the one it ends in included. */
export function windowPeakDbfs(levels: LevelProfile, startSeconds: number, endSeconds: number) {
  const first = Math.max(0, Math.floor(startSeconds / LEVEL_WINDOW_SECONDS))
  const last = Math.max(first, Math.floor(endSeconds / LEVEL_WINDOW_SECONDS))
  return peakDbfs(levels.slice(first, last + 1))
}

/** What is left of a recording without its quiet beginning and end, or null when there is nothing to cut. */
export function findTrimBounds(
  levels: LevelProfile,
  thresholdDbfs: number,
  { durationSeconds = profileSeconds(levels) }: { durationSeconds?: number } = {},
): TrimBounds | null {
  const floor = peakDbfs(levels) - TRIM_PEAK_FLOOR_DB
  const isContent = (level: number) => level >= thresholdDbfs || level > floor
  const first = levels.findIndex(isContent)
  if (first < 0) return null
  const contentEnd = (levels.findLastIndex(isContent) + 1) * LEVEL_WINDOW_SECONDS
  const startSeconds = first * LEVEL_WINDOW_SECONDS - TRIM_PAD_SECONDS
  const endSeconds = contentEnd + TRIM_PAD_SECONDS
  const cutsStart = startSeconds >= MIN_CUT_SECONDS
  const cutsEnd = durationSeconds - endSeconds >= MIN_CUT_SECONDS
  const bounds = {
    startSeconds: cutsStart ? startSeconds : 0,
    endSeconds: cutsEnd ? endSeconds : durationSeconds,
  }
  return (cutsStart || cutsEnd) && bounds.startSeconds < bounds.endSeconds ? bounds : null
}
