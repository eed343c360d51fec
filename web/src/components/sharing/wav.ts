import { SHARE_SAMPLE_RATE } from '#shared/shareBody.ts'
import { sleep } from '../../lib/sleep.ts'

export const WAV_HEADER_BYTES = 44
export const SAMPLE_BYTES = 2
/** Written in one go, which takes some milliseconds. */
const FRAMES_AT_ONCE = 2 ** 18

/** So many frames of a sound, from one on. */
export interface Excerpt {
  file: AudioBuffer
  first: number
  frames: number
}

/** Samples as they stand in a WAV. */
export interface Samples {
  channels: number
  bytes: Blob
}

function header(channels: number, bytes: number) {
  const frameBytes = channels * SAMPLE_BYTES
  const view = new DataView(new ArrayBuffer(WAV_HEADER_BYTES))
  const write = (at: number, text: string) => {
    for (const [index, letter] of [...text].entries()) view.setUint8(at + index, letter.charCodeAt(0))
  }
  write(0, 'RIFF')
  view.setUint32(4, WAV_HEADER_BYTES - 8 + bytes, true)
  write(8, 'WAVEfmt ')
  view.setUint32(16, 16, true)
  view.setUint16(20, 1, true)
  view.setUint16(22, channels, true)
  view.setUint32(24, SHARE_SAMPLE_RATE, true)
  view.setUint32(28, SHARE_SAMPLE_RATE * frameBytes, true)
  view.setUint16(32, frameBytes, true)
  view.setUint16(34, 8 * SAMPLE_BYTES, true)
  write(36, 'data')
  view.setUint32(40, bytes, true)
  return view
}

function samplesBetween(channels: readonly Float32Array[], from: number, to: number) {
  const samples = new Int16Array((to - from) * channels.length)
  for (const [offset, channel] of channels.entries()) {
    for (let frame = from, at = offset; frame < to; frame++, at += channels.length) {
      const level = Math.max(-1, Math.min(1, channel[frame] ?? 0))
      samples[at] = Math.round(level * 32_767)
    }
  }
  return samples
}

/** With 16 bits: in floats a take of twenty minutes would be more than the server takes. */
export async function samplesOf({ file, first, frames }: Excerpt): Promise<Samples> {
  const end = first + frames
  const channels = Array.from({ length: file.numberOfChannels }, (_, channel) => file.getChannelData(channel))
  const parts: Blob[] = []
  for (let from = first; from < end; from += FRAMES_AT_ONCE) {
    // A blob each: the browser would take seconds to copy all samples at the end.
    parts.push(new Blob([samplesBetween(channels, from, Math.min(from + FRAMES_AT_ONCE, end))]))
    // The window goes on meanwhile.
    await sleep(0)
  }
  return { channels: channels.length, bytes: new Blob(parts) }
}

/** One file of samples that follow each other. */
export function encodeWav(pieces: readonly Samples[]) {
  const bytes = pieces.map((piece) => piece.bytes)
  const size = bytes.reduce((sum, blob) => sum + blob.size, 0)
  return new Blob([header(pieces[0]?.channels ?? 1, size), ...bytes], { type: 'audio/wav' })
}
