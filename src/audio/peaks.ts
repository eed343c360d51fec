import { ffmpegBin } from '../runtime/binaries.ts'
import { runChild } from '../runtime/runChild.ts'
import { threeDecimals } from '../shared/threeDecimals.ts'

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

function bucketPieces(pieces: readonly Piece[], resolution: number): PeakBuckets {
  const last = pieces.at(-1)
  const length = last ? last.start + last.samples.length : 0
  const count = Math.max(1, Math.floor(resolution))
  let reached = 0
  const buckets = Array.from({ length: count }, (_, bucket) => {
    const start = Math.floor((bucket * length) / count)
    // A take with fewer samples than buckets has some of them twice.
    const end = Math.max(start + 1, Math.floor(((bucket + 1) * length) / count))
    let peak = 0
    let squares = 0
    for (let at = reached; ; at++) {
      const piece = pieces[at]
      if (!piece || piece.start >= end) break
      reached = at
      const { samples } = piece
      const stop = Math.min(samples.length, end - piece.start)
      for (let index = Math.max(0, start - piece.start); index < stop; index++) {
        const sample = Math.abs(samples[index] ?? 0)
        if (sample > peak) peak = sample
        squares += sample * sample
      }
    }
    return { peak, rms: Math.sqrt(squares / (end - start)) }
  })
  const loudest = buckets.reduce((most, { peak }) => Math.max(most, peak), 0)
  const scaled = (value: number) => threeDecimals(value / (loudest || 1))
  return {
    peaks: buckets.map(({ peak }) => scaled(peak)),
    rms: buckets.map(({ rms }) => scaled(rms)),
    maxAmplitude: threeDecimals(loudest / FULL_SCALE),
    resolution: count,
    version: PEAKS_VERSION,
  }
}

export const bucketSamples = (samples: Int16Array, resolution = PEAKS_RESOLUTION) =>
  bucketPieces([{ start: 0, samples }], resolution)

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
  // Half the usual filter, which is true up to 3 kHz, and no frame sent on alone: twice as fast. With a still shorter
  // filter a whistle is drawn too low, and nothing is gained.
  const inHaste = ['-filter_size', '16', '-flush_packets', '0']
  const args = ['-hide_banner', '-loglevel', 'error', '-i', audioPath, ...format, ...inHaste, '-']
  try {
    const { code, stderr } = await runChild(ffmpegBin(), args, { onStdout: keep })
    // A damaged end doesn't take away what came before it.
    if (code !== 0 && bytes === 0) throw new Error(`ffmpeg peaks failed (${code}): ${stderr.trim()}`)
  } catch (error) {
    if (error !== ENOUGH) throw error
  }
  return pieces
}

export const computePeaks = async (audioPath: string, resolution = PEAKS_RESOLUTION) =>
  bucketPieces(await decode(audioPath), resolution)
