import { makeSpectrum } from './spectrum.ts'
import { makeToneFollower, type Tone } from './tones.ts'
import { SAMPLE_RATE } from './wav.ts'

export const MOMENTS_PER_SECOND = 100
const MOMENT = SAMPLE_RATE / MOMENTS_PER_SECOND

/** Long enough to tell the partials of a low voice apart, short enough to follow its words. */
const PIECE = 1024

/** What is heard in a hundredth of a second. Shares are of the strength of all its tones and noise. */
export interface Moment {
  decibels: number
  /** How far the sound's colour went in 50 ms, in dB. A speaking mouth never rests. */
  colourChange: number
  /** Share of tones that last. In speech the next consonant ends them. */
  lasting: number
  /** Share of tones that tremble, as a held note of a voice does and a string's doesn't. */
  wavering: number
  /** Share of tones on their way to another pitch. Voices slide there, most instruments jump. */
  sliding: number
  /** Share of steady tones that die away, less that of those that swell. A plucked string can only fade. */
  fading: number
  /** Share of what lies above the reach of a closed mouth. */
  bright: number
}

const binOf = (hertz: number) => Math.round((hertz * PIECE) / SAMPLE_RATE)

const LOWEST_TONE = binOf(62)
const HIGHEST_TONE = binOf(4000)
const HIGHEST_HUM = binOf(800)

/** Narrow where the ear tells most apart. */
const BAND_EDGES = [
  100, 200, 300, 400, 510, 630, 770, 920, 1080, 1270, 1480, 1720, 2000, 2320, 2700, 3150, 3700, 4400, 5300,
  6400, 7700,
].map(binOf)

const COLOUR_MOMENTS = 5
/** What lies this far below the strongest band is mostly the room. */
const COLOUR_DECIBELS = 40

/** Loudness is measured over 20 ms, or attacks would blur. */
const LOUDNESS_SAMPLES = 2 * MOMENT

const LASTING_MOMENTS = 35
/** How far around a moment a tone is looked at: in that time a voice trembles about once. */
const AROUND = 8
/** No voice keeps a pitch as still as this. */
const STEADY_CENTS = 12
/** A tone that moves further gets louder and softer on the way, so its loudness tells nothing. */
const NEARLY_STEADY_CENTS = 25
/** Further than any voice trembles. */
const SLIDE_CENTS = 130
/** Less is no change of loudness, and a tone that falls faster was stopped. */
const FADE_DECIBELS = { least: 0.8, most: 12 }

export const mean = (values: readonly number[]) =>
  values.reduce((total, value) => total + value, 0) / values.length

function sum(values: Float64Array, from: number, to: number) {
  let total = 0
  for (let index = from; index < to; index++) total += values[index] as number
  return total
}

function loudnessAt(samples: Float32Array, middle: number) {
  let squares = 0
  for (let index = middle - LOUDNESS_SAMPLES / 2; index < middle + LOUDNESS_SAMPLES / 2; index++) {
    squares += (samples[index] as number) ** 2
  }
  return 10 * Math.log10(squares / LOUDNESS_SAMPLES + 1e-12)
}

const bandDecibels = (spectrum: Float64Array) =>
  BAND_EDGES.slice(1).map(
    (edge, band) => 10 * Math.log10(sum(spectrum, BAND_EDGES[band] as number, edge) + 1e-12),
  )

/** A sound that only gets louder keeps its colour. */
function colourChange(bands: readonly number[], before: readonly number[]) {
  const faintest = Math.max(...bands) - COLOUR_DECIBELS
  const louder = mean(bands) - mean(before)
  let change = 0
  let weights = 0
  bands.forEach((band, index) => {
    const weight = Math.max(0, band - faintest)
    change += weight * Math.abs(band - (before[index] as number) - louder)
    weights += weight
  })
  return change / weights
}

function travelOf(cents: readonly number[], first: number, last: number) {
  let lowest = Number.POSITIVE_INFINITY
  let highest = 0
  for (let index = first; index <= last; index++) {
    lowest = Math.min(lowest, cents[index] as number)
    highest = Math.max(highest, cents[index] as number)
  }
  return highest - lowest
}

/** Adds a tone to every moment that it sounds in, as what it's doing there. */
function addTone({ start, cents, decibels, powers }: Tone, moments: Moment[], strengths: readonly number[]) {
  if (cents.length <= 2 * AROUND) return
  powers.forEach((power, index) => {
    const moment = moments[start + index] as Moment
    const share = power / (strengths[start + index] as number)
    if (cents.length > LASTING_MOMENTS) moment.lasting += share
    const middle = Math.max(AROUND, Math.min(cents.length - 1 - AROUND, index))
    const travel = travelOf(cents, middle - AROUND, middle + AROUND)
    if (travel >= SLIDE_CENTS) moment.sliding += share
    else if (travel >= STEADY_CENTS) moment.wavering += share
    if (travel >= NEARLY_STEADY_CENTS) return
    const gain = (decibels[middle + AROUND] as number) - (decibels[middle - AROUND] as number)
    if (gain < -FADE_DECIBELS.least && gain > -FADE_DECIBELS.most) moment.fading += share
    if (gain > FADE_DECIBELS.least) moment.fading -= share
  })
}

export function hearMoments(samples: Float32Array) {
  const spectrumAt = makeSpectrum(PIECE)
  const tones: Tone[] = []
  const followTones = makeToneFollower(tones, LOWEST_TONE, HIGHEST_TONE)
  const moments: Moment[] = []
  const strengths: number[] = []
  const colours: number[][] = []
  for (let start = 0; start + PIECE <= samples.length; start += MOMENT) {
    const spectrum = spectrumAt(samples, start)
    followTones(spectrum, moments.length)
    const strength = sum(spectrum, LOWEST_TONE, HIGHEST_TONE) + 1e-14
    const colour = bandDecibels(spectrum)
    moments.push({
      decibels: loudnessAt(samples, start + PIECE / 2),
      colourChange: colourChange(colour, colours.at(-COLOUR_MOMENTS) ?? colour),
      lasting: 0,
      wavering: 0,
      sliding: 0,
      fading: 0,
      bright: sum(spectrum, HIGHEST_HUM, HIGHEST_TONE) / strength,
    })
    strengths.push(strength)
    colours.push(colour)
  }
  for (const tone of tones) addTone(tone, moments, strengths)
  return moments
}
