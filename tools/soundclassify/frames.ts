import type { SoundFrame } from '../../src/analysis/judgeContentStyle.ts'
import { hearMoments, MOMENTS_PER_SECOND, type Moment, mean } from './moments.ts'

const FRAME_MOMENTS = 4 * MOMENTS_PER_SECOND
const STEP_MOMENTS = MOMENTS_PER_SECOND

/** Below this there is nothing to hear. */
const SILENCE_DECIBELS = -65

/** A frame in which less than this share sounds is a pause with a click in it. */
const LEAST_SOUNDING = 0.05

/** Where the pauses of this recording end: 8 dB above its quietest moments, but 12 to 30 below its loudest. */
function quietestSound(moments: readonly Moment[]) {
  const levels = moments.map(({ decibels }) => decibels).sort((one, other) => one - other)
  const quiet = levels[Math.floor(levels.length * 0.05)] ?? SILENCE_DECIBELS
  const loud = levels[Math.floor(levels.length * 0.95)] ?? SILENCE_DECIBELS
  return Math.max(SILENCE_DECIBELS, loud - 30, Math.min(quiet + 8, loud - 12))
}

/** A drum is at its loudest after this time. */
const ATTACK_MOMENTS = 3
/** So that one bang doesn't outweigh a bar of beats. */
const HIGHEST_RISE_DECIBELS = 15
/** Five a second. What comes faster is a roll or a trembling voice. */
const SHORTEST_BEAT = MOMENTS_PER_SECOND / 5

/** How much the attacks repeat themselves a beat later, at the beat that fits best; 1 is a machine's. */
function rhythm(moments: readonly Moment[]) {
  const rises = moments.map(({ decibels }, index) => {
    const before = moments[index - ATTACK_MOMENTS]?.decibels ?? decibels
    return Math.min(HIGHEST_RISE_DECIBELS, Math.max(0, decibels - before))
  })
  const average = mean(rises)
  const attacks = rises.map((rise) => rise - average)
  const likeness = (beat: number) => {
    let sum = 0
    for (let index = beat; index < attacks.length; index++) {
      sum += (attacks[index] as number) * (attacks[index - beat] as number)
    }
    return sum / (attacks.length - beat)
  }
  const longestBeat = Math.min(MOMENTS_PER_SECOND, attacks.length / 2)
  let best = 0
  for (let beat = SHORTEST_BEAT; beat <= longestBeat; beat++) best = Math.max(best, likeness(beat))
  return best / (likeness(0) + 1e-9)
}

/** Turns evidence for and against into a score: none either way is 0.5, and 3 is nearly certain. */
const score = (evidence: number) => 1 / (1 + Math.exp(-evidence))

/**
 * The weights were fitted to some three hundred recordings: people and machines talking in several languages, hums and
 * songs, sampled and modelled instruments, in rooms and in noise. They are rounded, since none hangs on a digit.
 */
function labelsOf(moments: readonly Moment[], quietest: number): SoundFrame['labels'] {
  const sounding = moments.filter(({ decibels }) => decibels > quietest)
  if (sounding.length <= LEAST_SOUNDING * moments.length) return { silence: 1 }
  const average = (measure: Exclude<keyof Moment, 'decibels'>) =>
    mean(sounding.map((moment) => moment[measure]))
  const colourChange = average('colourChange')
  const lasting = average('lasting')
  const wavering = average('wavering')
  const sliding = average('sliding')
  const fading = average('fading')
  // Instruments hardly slide at all, so what counts is how many times more.
  const slides = Math.log10(sliding + 0.003)
  // High for a voice that holds a note, low for an instrument that does.
  const unrest = 9.4 * slides + 17.6 * (wavering + sliding) + 6.4

  // Noise and drums have no tones that last.
  const tonal = score(20 * (lasting - 0.25))
  const beaten = score(20 * (rhythm(moments) - 0.6)) * (1 - tonal)
  // Words keep changing the colour and never hold a tone. So does noise, but only a mouth slides as well.
  const worded = score(1.3 * colourChange + 1.4 * slides - 6 * lasting - 10 * wavering + 5)
  const mouthed = score(1.8 * colourChange + 6.3 * slides - 0.2)
  const sung = score(unrest - 12 * fading - 0.5) * tonal * (1 - worded)
  const closedMouth = score(-4 * Math.log10(average('bright') / 0.02))
  const plucked = score(40 * fading - 3.3) * tonal
  // By a bow, a breath or an organ's key.
  const held = score(-1.5 * unrest - 3) * tonal * (1 - worded)
  return {
    speech: worded * mouthed * (1 - beaten),
    singing: sung * (1 - closedMouth),
    humming: sung * closedMouth,
    guitar: plucked,
    plucked_string_instrument: plucked,
    drum_kit: beaten,
    music: Math.max(plucked, beaten, held),
  }
}

export function hearFrames(samples: Float32Array): SoundFrame[] {
  const moments = hearMoments(samples)
  if (moments.length === 0) return []
  const quietest = quietestSound(moments)
  const count = 1 + Math.max(0, Math.round((moments.length - FRAME_MOMENTS) / STEP_MOMENTS))
  return Array.from({ length: count }, (_, index) => {
    const start = index * STEP_MOMENTS
    return {
      time: start / MOMENTS_PER_SECOND,
      labels: labelsOf(moments.slice(start, start + FRAME_MOMENTS), quietest),
    }
  })
}
