/*
 * Builds a mono 16-bit WAV file in memory, a 44-byte header and then sine samples, and hands out a
 * blob URL that is revoked when the running test finishes.
 */
import { onTestFinished } from 'vitest'

const RATE = 8000

/** The address of a sound file with a steady tone, until the test ends. */
export function toneUrl(seconds: number) {
  // A third of a radian per sample is about 424 Hz at this rate.
  const samples = Int16Array.from({ length: seconds * RATE }, (_, at) => 12_000 * Math.sin(at / 3))
  const header = new DataView(new ArrayBuffer(44))
  const write = (at: number, text: string) => {
    for (const [index, letter] of [...text].entries()) header.setUint8(at + index, letter.charCodeAt(0))
  }
  write(0, 'RIFF')
  // Counts the bytes after this field: one second gives 36 + 16000 = 16036.
  header.setUint32(4, 36 + samples.byteLength, true)
  write(8, 'WAVEfmt ')
  header.setUint32(16, 16, true)
  header.setUint16(20, 1, true)
  header.setUint16(22, 1, true)
  header.setUint32(24, RATE, true)
  header.setUint32(28, RATE * 2, true)
  header.setUint16(32, 2, true)
  header.setUint16(34, 16, true)
  write(36, 'data')
  header.setUint32(40, samples.byteLength, true)
  const url = URL.createObjectURL(new Blob([header, samples], { type: 'audio/wav' }))
  onTestFinished(() => URL.revokeObjectURL(url))
  return url
}
