/** A part of a recording, counted in frames of the wanted rate. */
export interface Frames {
  audioPath: string
  sampleRate: number
  first: number
  /** To the end of the recording, when it isn't told. */
  end?: number | undefined
}

/**
 * Has ffmpeg read a part of a recording: the very samples that all of it would have there, so that parts which are cut one
 * by one fit together.
 */
export function readFrames({ audioPath, sampleRate, first, end }: Frames) {
  // A decoder that was sent to a place needs some sound until it's in step, and both rates meet only at whole seconds.
  const skippedSeconds = Math.max(0, Math.floor(first / sampleRate) - 1)
  const inRest = (frame: number) => frame - skippedSeconds * sampleRate
  // There ffmpeg may leave out the rest of a packet. Silence takes its place, however short it is, or the count is wrong.
  const resampled = `aresample=${sampleRate}:first_pts=0:min_comp=0`
  const part = `atrim=start_sample=${inRest(first)}${end === undefined ? '' : `:end_sample=${inRest(end)}`}`
  const seek = skippedSeconds > 0 ? ['-ss', String(skippedSeconds)] : []
  return [...seek, '-i', audioPath, '-af', `${resampled},${part}`]
}
