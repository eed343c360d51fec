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
  // Before the input, so that the lead-in is skipped unread.
  const range = [
    ...(startSeconds > 0 ? ['-ss', startSeconds.toFixed(3)] : []),
    ...(seconds === undefined ? [] : ['-t', seconds.toFixed(3)]),
  ]
  const format = ['-ac', String(channels), '-ar', String(sampleRate), '-c:a', 'pcm_s16le']
  await runFfmpeg([...range, '-i', audioPath, ...format, '-y', outputPath], signal, step)
}
