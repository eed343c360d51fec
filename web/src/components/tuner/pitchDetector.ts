/** The open strings of a guitar. What is quieter or less even is no note. */
export const PITCH_DEFAULTS = { minHz: 60, maxHz: 420, minClarity: 0.9, minRms: 0.003 }

/** The first peak that comes this near to the highest is the note; those after it are one and more octaves below. */
const PEAK_SHARE = 0.9

const QUARTER_TONE = 2 ** (1 / 24)

/** By how many samples the sound was moved, and how alike it then is to itself. Kept, since it's measured 20 times a second. */
let likeness = new Float64Array()
const alike = (lag: number) => likeness[lag] ?? 0

/** From -1 to 1, where it repeats exactly, for every lag from the first to the last. */
function measureLikeness(samples: Float32Array, last: number, first = 0) {
  if (likeness.length <= last) likeness = new Float64Array(last + 1)
  const count = samples.length
  let energy = 0
  for (const sample of samples) energy += 2 * sample * sample
  for (let lag = 0; lag <= last; lag++) {
    let product = 0
    if (lag >= first) {
      for (let at = lag; at < count; at++) product += (samples[at - lag] ?? 0) * (samples[at] ?? 0)
    }
    likeness[lag] = energy > 0 ? (2 * product) / energy : 0
    // Moved further, it overlaps itself by one sample less at either end.
    energy -= (samples[lag] ?? 0) ** 2 + (samples[count - 1 - lag] ?? 0) ** 2
  }
}

/** The lag at which the note repeats first, or null where nothing does. */
function findPeriod(maxLag: number) {
  // Everything is like itself when it's hardly moved.
  let first = 1
  while (first <= maxLag && alike(first) > 0) first++
  let highest = 0
  for (let lag = first; lag <= maxLag; lag++) highest = Math.max(highest, alike(lag))
  if (highest === 0) return null

  let lag = first
  while (alike(lag) < PEAK_SHARE * highest) lag++
  let peak = lag
  for (; lag <= maxLag && alike(lag) > 0; lag++) if (alike(lag) > alike(peak)) peak = lag
  return peak
}

/** The top of the curve through three points that lie one apart: how far from the middle one, and how high. */
export function parabolicPeak(left: number, middle: number, right: number) {
  const curve = left - 2 * middle + right
  if (curve >= 0) return { offset: 0, height: middle }
  const offset = (left - right) / (2 * curve)
  return { offset, height: middle - ((left - right) * offset) / 4 }
}

/** The note that has its period at this lag, in hertz, and how clearly it sounds, up to 1. */
function noteAt(lag: number, sampleRate: number) {
  const { offset, height } = parabolicPeak(alike(lag - 1), alike(lag), alike(lag + 1))
  return { frequency: sampleRate / (lag + offset), clarity: Math.min(1, height) }
}

/** The clearest note that is less than a quarter tone from this one, whatever else sounds. */
export function noteNear(samples: Float32Array, sampleRate: number, hz: number) {
  const period = sampleRate / hz
  const [first, last] = [Math.floor(period / QUARTER_TONE), Math.ceil(period * QUARTER_TONE)]
  measureLikeness(samples, last + 1, first - 1)
  let lag = first
  for (let next = first; next <= last; next++) if (alike(next) > alike(lag)) lag = next
  return noteAt(lag, sampleRate)
}

/**
 * Which note sounds, in hertz, and how clearly, up to 1. Null when it's none of a guitar's open strings. It goes by how
 * the sound repeats (the McLeod pitch method), so a small microphone that hardly hears the lowest tone is enough.
 */
export function detectPitch(
  samples: Float32Array,
  sampleRate: number,
  {
    minHz = PITCH_DEFAULTS.minHz,
    maxHz = PITCH_DEFAULTS.maxHz,
    minClarity = PITCH_DEFAULTS.minClarity,
    minRms = PITCH_DEFAULTS.minRms,
  }: Partial<typeof PITCH_DEFAULTS> = {},
) {
  if (samples.length === 0 || !(sampleRate > 0)) return null
  let power = 0
  for (const sample of samples) power += sample * sample
  if (Math.sqrt(power / samples.length) < minRms) return null

  const minLag = Math.max(2, Math.floor(sampleRate / maxHz))
  // The lowest note must fit in twice.
  const maxLag = Math.min(Math.ceil(sampleRate / minHz), Math.floor(samples.length / 2))
  if (maxLag <= minLag) return null

  measureLikeness(samples, maxLag + 1)
  const lag = findPeriod(maxLag)
  // A note above the strings is none of them, also not the one an octave below it.
  if (lag === null || lag < minLag) return null
  // Still rising here, it repeats only further on: the hum of the mains.
  if (alike(lag + 1) > alike(lag)) return null
  const note = noteAt(lag, sampleRate)
  return note.clarity < minClarity ? null : note
}
