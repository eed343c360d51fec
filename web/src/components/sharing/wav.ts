import { sleep } from '../../lib/sleep.ts'

const HEADER_BYTES = 44
const SAMPLE_BYTES = 2
/** Written in one go, which takes some milliseconds. */
const FRAMES_AT_ONCE = 2 ** 18

/** So many frames of a decoded file, from one on. */
export interface Excerpt {
  file: AudioBuffer
  first: number
  frames: number
}

type SoundFormat = Pick<AudioBuffer, 'numberOfChannels' | 'sampleRate'>

const soundBytes = ({ file, frames }: Excerpt) => frames * file.numberOfChannels * SAMPLE_BYTES

export const wavBytes = (excerpt: Excerpt) => HEADER_BYTES + soundBytes(excerpt)

function header({ numberOfChannels, sampleRate }: SoundFormat, bytes: number) {
  const frameBytes = numberOfChannels * SAMPLE_BYTES
  const view = new DataView(new ArrayBuffer(HEADER_BYTES))
  const write = (at: number, text: string) => {
    for (const [index, letter] of [...text].entries()) view.setUint8(at + index, letter.charCodeAt(0))
  }
  write(0, 'RIFF')
  view.setUint32(4, HEADER_BYTES - 8 + bytes, true)
  write(8, 'WAVEfmt ')
  view.setUint32(16, 16, true)
  view.setUint16(20, 1, true)
  view.setUint16(22, numberOfChannels, true)
  view.setUint32(24, sampleRate, true)
  view.setUint32(28, sampleRate * frameBytes, true)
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

/**
 * One file of excerpts that follow each other. With 16 bits: in floats a take of twenty minutes would be more than the server
 * takes.
 */
export async function encodeWav(excerpts: readonly Excerpt[], format: SoundFormat) {
  const bytes = excerpts.reduce((sum, excerpt) => sum + soundBytes(excerpt), 0)
  const parts: BlobPart[] = [header(format, bytes)]
  for (const { file, first, frames } of excerpts) {
    const end = first + frames
    const channels = Array.from({ length: file.numberOfChannels }, (_, channel) =>
      file.getChannelData(channel),
    )
    for (let from = first; from < end; from += FRAMES_AT_ONCE) {
      // A blob each: the browser would take seconds to copy all samples at the end.
      parts.push(new Blob([samplesBetween(channels, from, Math.min(from + FRAMES_AT_ONCE, end))]))
      // The window goes on meanwhile.
      await sleep(0)
    }
  }
  return new Blob(parts, { type: 'audio/wav' })
}
