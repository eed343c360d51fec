import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { cutWav } from '../audio/cutWav.ts'
import { durationOr30, windowLength } from '../audio/duration.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { soundclassifyBin } from '../runtime/binaries.ts'
import { runTool } from '../runtime/runTool.ts'
import { ANALYZER_VERSION } from './analyzerVersion.ts'
import { aggregateContentStyle, type HeardContent, type SoundFrame } from './judgeContentStyle.ts'

export interface AcousticAnalysis extends HeardContent {
  analyzerVersion: string
}

export interface AnalysisWindow {
  path: string
  startSeconds: number
}

const WINDOW_SECONDS = 12

/** From here on a recording is long enough to be several things. */
const LONG_SECONDS = 45

/** Where to listen: past the fumbling at the start, and in a long recording at three places. */
export function windowStarts(durationSeconds: number) {
  const lastStart = Math.max(0, durationSeconds - WINDOW_SECONDS)
  const places = durationSeconds < LONG_SECONDS ? [0.15] : [0.15, 0.5, 0.85]
  return places.map((place) => Math.min(place * durationSeconds, lastStart))
}

/** Cuts the parts that are listened to into the folder, in their order. */
export async function extractWindows(audioPath: string, durationSeconds: number, folder: string) {
  const duration = durationOr30(durationSeconds)
  const windows: AnalysisWindow[] = []
  for (const startSeconds of windowStarts(duration)) {
    const path = join(folder, `w${windows.length}.wav`)
    const seconds = windowLength(WINDOW_SECONDS, startSeconds, duration)
    await cutWav({ audioPath, outputPath: path, startSeconds, seconds })
    windows.push({ path, startSeconds })
  }
  return windows
}

/** Faint labels decide nothing, and a frame has hundreds of them. */
export const FEWER_LABELS = ['--floor', '0.05', '--top', '12']

export async function runSoundClassify(wavPath: string, signal?: AbortSignal): Promise<SoundFrame[]> {
  const tool = soundclassifyBin()
  if (!existsSync(tool)) {
    throw new Error(`soundclassify binary not found at ${tool}. Run: node scripts/setup/index.js --for start`)
  }
  const { code, stdout, stderr } = await runTool(tool, [wavPath, ...FEWER_LABELS], { signal })
  const output = stdout.toString('utf8')
  if (code !== 0) throw new Error(`soundclassify failed (${code}): ${stderr.trim() || output.trim()}`)
  const frames: unknown = JSON.parse(output)
  if (!Array.isArray(frames)) throw new Error('soundclassify returned non-array JSON')
  return frames
}

export interface ClassifyOptions {
  audioPath: string
  durationSeconds: number
  /** Kills the classifier. A window being cut is finished first. */
  signal?: AbortSignal | undefined
}

/** Tells what a recording sounds like. */
export function classifyAudioFile({ audioPath, durationSeconds, signal }: ClassifyOptions) {
  return withTempFolder('kpl-windows-', async (folder): Promise<AcousticAnalysis> => {
    const frames: SoundFrame[] = []
    for (const { path, startSeconds } of await extractWindows(audioPath, durationSeconds, folder)) {
      signal?.throwIfAborted()
      const heard = await runSoundClassify(path, signal)
      frames.push(...heard.map((frame) => ({ ...frame, time: frame.time + startSeconds })))
    }
    return { ...aggregateContentStyle(frames), analyzerVersion: ANALYZER_VERSION }
  })
}
