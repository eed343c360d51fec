/*
 * Loads a WAV file as floats, and throws for any file that fails its checks of the header.
 */
import { readFileSync } from 'node:fs'
import { wavChunk } from '../../src/audio/pcmWav.ts'

export const SAMPLE_RATE = 16_000

const UNREADABLE = 'not a WAV file of 16-bit samples, 16,000 a second, on one channel'

/** Samples between -1 and 1. */
export function readWav(path: string) {
  const file = readFileSync(path)
  if (file.toString('latin1', 0, 4) !== 'RIFF' || file.toString('latin1', 8, 12) !== 'WAVE') {
    throw new Error(`${path} is ${UNREADABLE}`)
  }
  const format = wavChunk(file, 'fmt ')
  const data = wavChunk(file, 'data')
  // The length is checked first, since reading past the end of a short chunk would throw a less
  // helpful error.
  const isReadable =
    format !== null &&
    format.length >= 16 &&
    format.readUInt16LE(2) === 1 &&
    format.readUInt32LE(4) === SAMPLE_RATE &&
    format.readUInt16LE(14) === 16
  if (!isReadable || !data) throw new Error(`${path} is ${UNREADABLE}`)
  const samples = new Float32Array(Math.floor(data.length / 2))
  // -32,768 becomes exactly -1, while 32,767 stays just below 1.
  for (let index = 0; index < samples.length; index++) samples[index] = data.readInt16LE(index * 2) / 32_768
  return samples
}
