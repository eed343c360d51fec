import { runFfmpeg } from './runFfmpeg.ts'

interface FrameCut {
  audioPath: string
  outputPath: string
  sampleRate: number
  /** From this frame on, counted at that rate. */
  first: number
  end: number
}

/**
 * Writes a part of a recording as a WAV, with the very samples that a WAV of all of it would have there: parts that are cut
 * one by one fit together. They are floats, since a decoded sound may be a little louder than whole numbers can tell.
 */
export async function cutFrames({ audioPath, outputPath, sampleRate, first, end }: FrameCut) {
  // A decoder that was sent to a place needs some sound until it's in step, and both rates meet only at whole seconds.
  const skippedSeconds = Math.max(0, Math.floor(first / sampleRate) - 1)
  const [from, to] = [first, end].map((frame) => frame - skippedSeconds * sampleRate)
  const wanted = `aresample=${sampleRate},atrim=start_sample=${from}:end_sample=${to}`
  const seek = skippedSeconds > 0 ? ['-ss', String(skippedSeconds)] : []
  const format = ['-map', '0:a:0', '-af', wanted, '-c:a', 'pcm_f32le']
  await runFfmpeg([...seek, '-i', audioPath, ...format, '-y', outputPath])
}
