import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { concatWavs } from '../audio/concatWavs.ts'
import { cutWav } from '../audio/cutWav.ts'
import { durationOr30, windowLength } from '../audio/duration.ts'
import { findTrimBounds, measureOverallLevels, profileSeconds } from '../audio/levels.ts'
import { discardFolder, fillTempFolder } from '../filesystem/tempFolder.ts'
import { getEffectiveSettings } from '../settings/settings.ts'

/** Which parts of a take are heard to find its title. */
export interface SampleStrategy {
  id: string
  label: string
  kind: 'contiguous' | 'multi'
  windowSeconds: number
  windowCount: number
  totalSeconds: number
}

export interface Sample {
  path: string
  /** In the recording. */
  startSeconds: number
  durationSeconds: number
}

/** Sound cut out of a recording, in a folder of its own until `cleanupSampleBundle`. */
export interface SampleBundle {
  dir: string
  strategy: SampleStrategy
  samples: Sample[]
  /** All samples in one file, for the speech model. */
  combinedPath: string
  totalSampleSeconds: number
}

export interface FullTakeBundle extends SampleBundle {
  /** How long the whole recording is, with its quiet ends: as the library knows it, else as measured. */
  takeSeconds: number
}

type Duration = number | null | undefined

export const DEFAULT_TITLE_SAMPLE_SECONDS = 45
/** Long takes begin with talk and tuning, whose length doesn't grow with the take. */
export const LONG_TAKE_THRESHOLD_SECONDS = 300
export const LONG_TAKE_START_SECONDS = 120

const contiguous = (seconds: number): SampleStrategy => ({
  id: `contiguous_${seconds}`,
  label: `${seconds}s from 15%`,
  kind: 'contiguous',
  windowSeconds: seconds,
  windowCount: 1,
  totalSeconds: seconds,
})

const threeWindows = (seconds: number): SampleStrategy => ({
  id: `multi_3x${seconds}`,
  label: `3×${seconds}s @ 15/50/85%`,
  kind: 'multi',
  windowSeconds: seconds,
  windowCount: 3,
  totalSeconds: 3 * seconds,
})

export const SAMPLE_STRATEGIES: readonly SampleStrategy[] = [
  ...[15, 30, 45, 60].map(contiguous),
  ...[15, 20].map(threeWindows),
]

/** What a title is made from when the whole take isn't heard. */
export const TITLE_SAMPLE_STRATEGY = contiguous(DEFAULT_TITLE_SAMPLE_SECONDS)

/** Where a single window begins: past the first notes, but early enough to be a whole one. */
export function sampleStartSeconds(durationSeconds: number, windowSeconds: number) {
  const wanted =
    durationSeconds > LONG_TAKE_THRESHOLD_SECONDS ? LONG_TAKE_START_SECONDS : 0.15 * durationSeconds
  return Math.min(wanted, Math.max(0, durationSeconds - windowSeconds))
}

function windowStarts(durationSeconds: number, { kind, windowSeconds }: SampleStrategy) {
  const first = sampleStartSeconds(durationSeconds, windowSeconds)
  if (kind === 'contiguous' || durationSeconds < 2.5 * windowSeconds) return [first]
  const latest = durationSeconds - windowSeconds
  return [first, Math.min(0.5 * durationSeconds, latest), Math.min(0.85 * durationSeconds, latest)]
}

function requireAudio(audioPath: string) {
  if (!existsSync(audioPath)) throw new Error(`Audio not found: ${audioPath}`)
}

export async function extractSampleBundle(
  audioPath: string,
  duration: Duration,
  strategy: SampleStrategy,
  signal?: AbortSignal,
): Promise<SampleBundle> {
  requireAudio(audioPath)
  const takeSeconds = durationOr30(duration)
  return fillTempFolder('kpl-title-sample-', async (dir) => {
    const samples = windowStarts(takeSeconds, strategy).map((startSeconds, index) => ({
      path: join(dir, `w${index}.wav`),
      startSeconds,
      durationSeconds: windowLength(strategy.windowSeconds, startSeconds, takeSeconds),
    }))
    for (const { path, startSeconds, durationSeconds } of samples) {
      await cutWav({ audioPath, outputPath: path, startSeconds, seconds: durationSeconds, signal })
    }
    const combinedPath = join(dir, 'combined.wav')
    await concatWavs(
      samples.map(({ path }) => path),
      combinedPath,
      signal,
    )
    const totalSampleSeconds = samples.reduce((sum, { durationSeconds }) => sum + durationSeconds, 0)
    return { dir, strategy, samples, combinedPath, totalSampleSeconds }
  })
}

/** The whole take without its quiet ends, where speech models make words up. */
export async function extractFullAudioForTranscription(
  audioPath: string,
  duration: Duration,
  signal?: AbortSignal,
): Promise<FullTakeBundle> {
  requireAudio(audioPath)
  const levels = await measureOverallLevels(audioPath, signal)
  const takeSeconds = durationOr30(duration || profileSeconds(levels))
  const { trimThresholdDbfs } = getEffectiveSettings()
  const { startSeconds, endSeconds } = findTrimBounds(levels, trimThresholdDbfs, {
    durationSeconds: takeSeconds,
  }) ?? { startSeconds: 0, endSeconds: takeSeconds }
  const seconds = windowLength(takeSeconds, startSeconds, endSeconds)
  return fillTempFolder('kpl-full-tx-', async (dir) => {
    const path = join(dir, 'full.wav')
    await cutWav({ audioPath, outputPath: path, startSeconds, seconds, signal })
    const isTrimmed = startSeconds > 0 || seconds < takeSeconds - 0.05
    return {
      dir,
      strategy: {
        ...TITLE_SAMPLE_STRATEGY,
        label: isTrimmed ? 'Full take (trimmed)' : 'Full take',
        windowSeconds: seconds,
        totalSeconds: seconds,
      },
      samples: [{ path, startSeconds, durationSeconds: seconds }],
      combinedPath: path,
      totalSampleSeconds: seconds,
      takeSeconds,
    }
  })
}

export const cleanupSampleBundle = ({ dir }: Pick<SampleBundle, 'dir'>) => discardFolder(dir)

export interface MiddleWindow {
  audioPath: string
  durationSeconds: Duration
  windowSeconds: number
  sampleRate: number
}

/** The middle of a take, where its sound is most itself. The caller removes it with `cleanup`. */
export async function extractMiddleWindowWav({
  audioPath,
  durationSeconds: duration,
  windowSeconds,
  sampleRate,
}: MiddleWindow) {
  requireAudio(audioPath)
  const takeSeconds = durationOr30(duration)
  const durationSeconds = Math.min(windowSeconds, takeSeconds)
  const startSeconds = (takeSeconds - durationSeconds) / 2
  return fillTempFolder('kpl-embed-window-', async (dir) => {
    const wavPath = join(dir, 'window.wav')
    await cutWav({ audioPath, outputPath: wavPath, startSeconds, seconds: durationSeconds, sampleRate })
    return { wavPath, startSeconds, durationSeconds, cleanup: () => discardFolder(dir) }
  })
}
