import { setImmediate } from 'node:timers/promises'
import { threeDecimals } from '../shared/threeDecimals.ts'
import { quietFfmpeg } from './runFfmpeg.ts'

export interface PeakBuckets {
  /** The loudest sample of each bucket as a part of the loudest of all, so that a quiet take shows its shape too. */
  peaks: number[]
  /** The root mean square of each bucket, on the same scale. */
  rms: number[]
  /** The loudest sample of all as a part of the loudest possible. */
  maxAmplitude: number
  resolution: number
  version: string
}

/** How buckets are made. Stored ones of another version are made anew. */
export const PEAKS_VERSION = 'peaks-v1'
export const PEAKS_RESOLUTION = 512

/** Enough for the outline of a sound. */
const SAMPLE_RATE = 8000
/** 2 hours and 20 minutes; a longer take is drawn from that much of it. */
const MAX_PCM_BYTES = 128 * 1024 * 1024
const FULL_SCALE = 32_768

/** Samples as they came. Joining them would take a long take's memory twice. */
interface Piece {
  start: number
  samples: Int16Array
}

interface Bucket {
  start: number
  end: number
}

function bucketsOf(pieces: readonly Piece[], resolution: number): Bucket[] {
  const last = pieces.at(-1)
  const length = last ? last.start + last.samples.length : 0
  const count = Math.max(1, Math.floor(resolution))
  const boundary = (bucket: number) => Math.floor((bucket * length) / count)
  return Array.from({ length: count }, (_, bucket) => {
    const start = boundary(bucket)
    // A take with fewer samples than buckets has some of them twice.
    return { start, end: Math.max(start + 1, boundary(bucket + 1)) }
  })
}

interface Loudness {
  peak: number
  rms: number
}

function measure(pieces: readonly Piece[], { start, end }: Bucket): Loudness {
  let peak = 0
  let squares = 0
  for (const piece of pieces) {
    if (piece.start >= end) break
    const { samples } = piece
    const stop = Math.min(samples.length, end - piece.start)
    for (let index = Math.max(0, start - piece.start); index < stop; index++) {
      const sample = Math.abs(samples[index] ?? 0)
      if (sample > peak) peak = sample
      squares += sample * sample
    }
  }
  return { peak, rms: Math.sqrt(squares / (end - start)) }
}

function toScale(measured: readonly Loudness[]): PeakBuckets {
  const loudest = measured.reduce((most, { peak }) => Math.max(most, peak), 0)
  const scaled = (value: number) => threeDecimals(value / (loudest || 1))
  return {
    peaks: measured.map(({ peak }) => scaled(peak)),
    rms: measured.map(({ rms }) => scaled(rms)),
    maxAmplitude: threeDecimals(loudest / FULL_SCALE),
    resolution: measured.length,
    version: PEAKS_VERSION,
  }
}

export function bucketSamples(samples: Int16Array, resolution = PEAKS_RESOLUTION) {
  const pieces = [{ start: 0, samples }]
  return toScale(bucketsOf(pieces, resolution).map((bucket) => measure(pieces, bucket)))
}

/** Thrown to end the decoder when no more is wanted; what came before is kept. */
const ENOUGH = new Error('Enough sound')

async function decode(audioPath: string) {
  const pieces: Piece[] = []
  let bytes = 0
  let halfSample: Buffer = Buffer.alloc(0)
  const keep = (chunk: Buffer) => {
    if (bytes + chunk.length > MAX_PCM_BYTES) throw ENOUGH
    const start = Math.floor(bytes / 2)
    bytes += chunk.length
    const sound = halfSample.length > 0 ? Buffer.concat([halfSample, chunk]) : chunk
    const samples = new Int16Array(sound.buffer, sound.byteOffset, Math.floor(sound.length / 2))
    halfSample = sound.subarray(2 * samples.length)
    pieces.push({ start, samples })
  }
  const format = ['-ac', '1', '-ar', String(SAMPLE_RATE), '-f', 's16le', '-acodec', 'pcm_s16le']
  // Large frames, and half the usual filter, which is true up to 3 kHz: twice as fast. With a still shorter filter a
  // whistle is drawn too low, and nothing is gained.
  const inHaste = ['-af', 'asetnsamples=8192:p=0', '-filter_size', '16']
  const args = ['-i', audioPath, ...inHaste, ...format, '-']
  try {
    const { code, stderr } = await quietFfmpeg(args, { onStdout: keep })
    // A damaged end doesn't take away what came before it. A decoder that was killed would have had more.
    if (code === null || (code !== 0 && bytes === 0)) {
      throw new Error(`ffmpeg peaks failed (${code}): ${stderr.trim()}`)
    }
  } catch (error) {
    if (error !== ENOUGH) throw error
  }
  return pieces
}

export async function computePeaks(audioPath: string, resolution = PEAKS_RESOLUTION) {
  const pieces = await decode(audioPath)
  const measured: Loudness[] = []
  for (const bucket of bucketsOf(pieces, resolution)) {
    measured.push(measure(pieces, bucket))
    // All of a long take at once would hold up every other answer.
    if (measured.length % 8 === 0) await setImmediate()
  }
  return toScale(measured)
}
