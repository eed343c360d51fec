import { runFfmpeg } from './runFfmpeg.ts'

export interface WavCut {
  audioPath: string
  outputPath: string
  startSeconds: number
  seconds: number
  /** What the speech models and the classifier take, unless told otherwise. */
  sampleRate?: number
  signal?: AbortSignal | undefined
}

/** Writes a part of a recording as the plain mono WAV that the listening tools read. */
export async function cutWav({
  audioPath,
  outputPath,
  startSeconds,
  seconds,
  sampleRate = 16_000,
  signal,
}: WavCut) {
  // Before the input, so that the lead-in is skipped unread.
  const range = [...(startSeconds > 0 ? ['-ss', startSeconds.toFixed(3)] : []), '-t', seconds.toFixed(3)]
  const format = ['-ac', '1', '-ar', String(sampleRate), '-c:a', 'pcm_s16le']
  await runFfmpeg([...range, '-i', audioPath, ...format, '-y', outputPath], signal)
}
