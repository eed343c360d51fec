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

/** A long take is kept in blocks of this many samples, since joining its pieces would take its memory twice. */
const BLOCK_SAMPLES = 512 * 1024
const BLOCK_BYTES = 2 * BLOCK_SAMPLES

/** The samples from one place to another, which may lie in several blocks. */
function samplesBetween(blocks: readonly Int16Array[], start: number, end: number) {
  const first = Math.floor(start / BLOCK_SAMPLES)
  return blocks.slice(first, Math.ceil(end / BLOCK_SAMPLES)).map((block, index) => {
    const offset = (first + index) * BLOCK_SAMPLES
    return block.subarray(Math.max(0, start - offset), end - offset)
  })
}

function bucketBlocks(blocks: readonly Int16Array[], resolution: number): PeakBuckets {
  const length = blocks.reduce((sum, block) => sum + block.length, 0)
  const count = Math.max(1, Math.floor(resolution))
  const buckets = Array.from({ length: count }, (_, bucket) => {
    const start = Math.floor((bucket * length) / count)
    // A take with fewer samples than buckets has some of them twice.
    const end = Math.max(start + 1, Math.floor(((bucket + 1) * length) / count))
    let peak = 0
    let squares = 0
    for (const samples of samplesBetween(blocks, start, end)) {
      for (let index = 0; index < samples.length; index++) {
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

export function bucketSamples(samples: Int16Array, resolution = PEAKS_RESOLUTION) {
  const blocks = Array.from({ length: Math.ceil(samples.length / BLOCK_SAMPLES) }, (_, index) =>
    samples.subarray(index * BLOCK_SAMPLES, (index + 1) * BLOCK_SAMPLES),
  )
  return bucketBlocks(blocks, resolution)
}

/** Thrown to end the decoder when no more is wanted; what came before is kept. */
const ENOUGH = new Error('Enough sound')

async function decode(audioPath: string) {
  const blocks: Uint8Array<ArrayBuffer>[] = []
  let bytes = 0
  const keep = (chunk: Buffer) => {
    if (bytes + chunk.length > MAX_PCM_BYTES) throw ENOUGH
    for (let rest = chunk; rest.length > 0; ) {
      const at = bytes % BLOCK_BYTES
      if (at === 0) blocks.push(new Uint8Array(BLOCK_BYTES))
      const piece = rest.subarray(0, BLOCK_BYTES - at)
      blocks.at(-1)?.set(piece, at)
      bytes += piece.length
      rest = rest.subarray(piece.length)
    }
  }
  const format = ['-ac', '1', '-ar', String(SAMPLE_RATE), '-f', 's16le', '-acodec', 'pcm_s16le']
  // Written frame by frame, the samples would take a fifth more time.
  const inLargePieces = ['-flush_packets', '0']
  const args = ['-hide_banner', '-loglevel', 'error', '-i', audioPath, ...format, ...inLargePieces, '-']
  try {
    const { code, stderr } = await runChild(ffmpegBin(), args, { onStdout: keep })
    // A damaged end doesn't take away what came before it.
    if (code !== 0 && bytes === 0) throw new Error(`ffmpeg peaks failed (${code}): ${stderr.trim()}`)
  } catch (error) {
    if (error !== ENOUGH) throw error
  }
  return blocks.map(({ buffer }, index) => {
    const samples = Math.floor(bytes / 2) - index * BLOCK_SAMPLES
    return new Int16Array(buffer, 0, Math.min(BLOCK_SAMPLES, samples))
  })
}

export const computePeaks = async (audioPath: string, resolution = PEAKS_RESOLUTION) =>
  bucketBlocks(await decode(audioPath), resolution)
