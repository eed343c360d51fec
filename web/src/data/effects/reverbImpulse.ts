import type { ReverbPreset } from './reverbPresets.ts'

/** Steady noise from a seed, from 0 to 1: a room must sound the same each time. */
export function mulberry32(seed: number) {
  let state = seed
  return () => {
    state = (state + 1831565813) | 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

/** FNV-1a, begun differently for each side. */
export function hashPreset(id: string, channel: number) {
  let hash = 2166136261 ^ channel
  for (let at = 0; at < id.length; at++) hash = Math.imul(hash ^ id.charCodeAt(at), 16777619)
  return hash >>> 0
}

/** The light filter of the part that keeps its highs. */
const SHIMMER_OPENNESS = 0.92

/** Noise that dies away, one side of it. */
function side(sampleRate: number, channel: number, preset: ReverbPreset) {
  const { id, decay, damping, swell = 0, shimmer = 0 } = preset
  const samples = new Float32Array(Math.max(1, Math.ceil(decay * sampleRate)))
  const noise = mulberry32(hashPreset(id, channel))
  // Down by 60 dB at the end.
  const fade = decay / 6.9
  const openness = 1 - 0.15 ** (1 - damping * 0.85)
  let dark = 0
  let bright = 0
  for (let at = 0; at < samples.length; at++) {
    const seconds = at / sampleRate
    const rise = swell > 0 ? 1 - Math.exp(-seconds / swell) : 1
    const sound = (noise() * 2 - 1) * Math.exp(-seconds / fade) * rise
    dark += openness * (sound - dark)
    bright += SHIMMER_OPENNESS * (sound - bright)
    samples[at] = dark * (1 - shimmer) + bright * shimmer
  }
  return samples
}

/** What the room answers to a click, as loud as it can be without clipping. */
export function generateImpulseSamples(sampleRate: number, preset: ReverbPreset) {
  const left = side(sampleRate, 1, preset)
  const right = side(sampleRate, 2, preset)
  const peakOf = (samples: Float32Array) =>
    samples.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0)
  const peak = Math.max(peakOf(left), peakOf(right))
  for (const samples of [left, right]) {
    for (let at = 0; at < samples.length; at++) samples[at] = (samples[at] ?? 0) / peak
  }
  return { left, right }
}
