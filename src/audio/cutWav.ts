import { readFrames } from './readFrames.ts'
import { runFfmpeg } from './runFfmpeg.ts'

export interface WavCut {
  audioPath: string
  outputPath: string
  startSeconds?: number
  /** To the end, when it isn't told. */
  seconds?: number | undefined
  /** What the speech models and the classifier take, unless told otherwise. */
  sampleRate?: number
  channels?: number
  signal?: AbortSignal | undefined
  /** What the cut is for, as an error tells it. */
  step?: string
}

/** Writes a part of a recording as the plain WAV that the listening tools read. */
export async function cutWav({
  audioPath,
  outputPath,
  startSeconds = 0,
  seconds,
  sampleRate = 16_000,
  channels = 1,
  signal,
  step,
}: WavCut) {
  const frameAt = (time: number) => Math.round(time * sampleRate)
  const first = frameAt(startSeconds)
  const end = seconds === undefined ? undefined : frameAt(startSeconds + seconds)
  const format = ['-ac', String(channels), '-c:a', 'pcm_s16le']
  const input = readFrames({ audioPath, sampleRate, first, end })
  await runFfmpeg([...input, ...format, '-y', outputPath], signal, step)
}
