import { readFileSync } from 'node:fs'

export const SAMPLE_RATE = 16_000

const UNREADABLE = 'not a WAV file of 16-bit samples, 16,000 a second, on one channel'

/** Samples between -1 and 1. */
export function readWav(path: string) {
  const file = readFileSync(path)
  if (file.toString('latin1', 0, 4) !== 'RIFF' || file.toString('latin1', 8, 12) !== 'WAVE') {
    throw new Error(`${path} is ${UNREADABLE}`)
  }
  let isReadable = false
  for (let at = 12; at + 8 <= file.length; ) {
    const name = file.toString('latin1', at, at + 4)
    const size = file.readUInt32LE(at + 4)
    const chunk = file.subarray(at + 8, at + 8 + size)
    if (name === 'fmt ' && chunk.length >= 16) {
      isReadable =
        chunk.readUInt16LE(2) === 1 && chunk.readUInt32LE(4) === SAMPLE_RATE && chunk.readUInt16LE(14) === 16
    }
    if (name === 'data' && isReadable) {
      const samples = new Float32Array(Math.floor(chunk.length / 2))
      for (let index = 0; index < samples.length; index++) {
        samples[index] = chunk.readInt16LE(index * 2) / 32_768
      }
      return samples
    }
    at += 8 + size + (size % 2)
  }
  throw new Error(`${path} is ${UNREADABLE}`)
}
