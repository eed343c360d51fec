import { readFileSync } from 'node:fs'

const HEADER_BYTES = 44

/** What a WAV file has under this name. ffmpeg puts a chunk of its own before the samples. */
export function wavChunk(file: Buffer, wanted: string) {
  for (let at = 12; at + 8 <= file.length; ) {
    const size = file.readUInt32LE(at + 4)
    if (file.toString('latin1', at, at + 4) === wanted) return file.subarray(at + 8, at + 8 + size)
    at += 8 + size + (size % 2)
  }
  return null
}

/** The samples of a 16-bit WAV between -1 and 1, its channels mixed into one. */
export function wavToFloat32Mono(path: string) {
  const file = readFileSync(path)
  if (file.length < HEADER_BYTES) throw new Error('Invalid WAV file')
  const channels = file.readUInt16LE(22)
  const bits = file.readUInt16LE(34)
  if (bits !== 16) throw new Error(`Unsupported WAV bit depth: ${bits}`)
  const data = wavChunk(file, 'data') ?? file.subarray(HEADER_BYTES)
  const samples = new Float32Array(Math.floor(data.length / 2 / channels))
  for (let frame = 0; frame < samples.length; frame++) {
    let sum = 0
    for (let channel = 0; channel < channels; channel++) {
      sum += data.readInt16LE((frame * channels + channel) * 2)
    }
    samples[frame] = sum / channels / 32_768
  }
  return samples
}
