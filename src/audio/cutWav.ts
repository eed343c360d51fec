import { ffmpegBin } from '../runtime/binaries.ts'
import { runChild } from '../runtime/runChild.ts'

export interface WavCut {
  audioPath: string
  outputPath: string
  startSeconds: number
  seconds: number
  /** What the speech models and the classifier take, unless told otherwise. */
  sampleRate?: number
}

/** Writes a part of a recording as the plain mono WAV that the listening tools read. */
export async function cutWav({ audioPath, outputPath, startSeconds, seconds, sampleRate = 16_000 }: WavCut) {
  // Before the input, so that the lead-in is skipped unread.
  const range = [...(startSeconds > 0 ? ['-ss', startSeconds.toFixed(3)] : []), '-t', seconds.toFixed(3)]
  const format = ['-ac', '1', '-ar', String(sampleRate), '-c:a', 'pcm_s16le']
  const args = ['-hide_banner', '-loglevel', 'error', ...range, '-i', audioPath, ...format, '-y', outputPath]
  const { code, stderr } = await runChild(ffmpegBin(), args)
  if (code !== 0) throw new Error(`ffmpeg failed (${code}): ${stderr.trim()}`)
}
