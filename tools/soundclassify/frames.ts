import { hearMoments, MOMENTS_PER_SECOND, type Moment, mean } from './moments.ts'

/** What is heard in a few seconds. */
export interface Frame {
  /** Seconds from the start of the file. */
  time: number
  /** Scores from 0 to 1, under the names that the classifier built into macOS gives them. */
  labels: Record<string, number>
}

const FRAME_MOMENTS = 4 * MOMENTS_PER_SECOND
const STEP_MOMENTS = MOMENTS_PER_SECOND

/** Below this there is nothing to hear. */
const SILENCE_DECIBELS = -65

/** Where the pauses of this recording end: well above its quietest moments and not too far below its loudest. */
function quietestSound(moments: readonly Moment[]) {
  const levels = moments.map(({ decibels }) => decibels).sort((one, other) => one - other)
  const quiet = levels[Math.floor(levels.length * 0.05)] ?? SILENCE_DECIBELS
  const loud = levels[Math.floor(levels.length * 0.95)] ?? SILENCE_DECIBELS
  return Math.max(SILENCE_DECIBELS, loud - 30, Math.min(quiet + 8, loud - 12))
}

/** How much the attacks repeat themselves a beat later, at the beat that fits best; 1 is a machine's. */
function rhythm(moments: readonly Moment[]) {
  const rises = moments.map(({ decibels }, index) => {
    const before = moments[index - 3]?.decibels ?? decibels
    return Math.min(15, Math.max(0, decibels - before))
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
  for (let beat = 20; beat <= longestBeat; beat++) best = Math.max(best, likeness(beat))
  return best / (likeness(0) + 1e-9)
}

/** Turns evidence for and against into a score: none either way is 0.5, and 3 is nearly certain. */
const score = (evidence: number) => 1 / (1 + Math.exp(-evidence))

/**
 * The weights were fitted to some three hundred recordings: people and machines talking in several languages, hums and
 * songs, sampled and modelled instruments, in rooms and in noise. They are rounded, since none hangs on a digit.
 */
function labelsOf(moments: readonly Moment[], quietest: number): Frame['labels'] {
  const sounding = moments.filter(({ decibels }) => decibels > quietest)
  if (sounding.length <= 0.05 * moments.length) return { silence: 1 }
  const average = (measure: Exclude<keyof Moment, 'decibels'>) =>
    mean(sounding.map((moment) => moment[measure]))
  const colourChange = average('colourChange')
  const lasting = average('lasting')
  const wavering = average('wavering')
  const sliding = average('sliding')
  // Instruments hardly slide at all, so what counts is how many times more.
  const slides = Math.log10(sliding + 0.003)

  const hasTones = score(20 * (lasting - 0.25))
  const isWords = score(1.3 * colourChange + 1.4 * slides - 6 * lasting - 10 * wavering + 5)
  const isMouth = score(1.8 * colourChange + 6.3 * slides - 0.2)
  const trembling = 9.4 * slides + 17.6 * (wavering + sliding) + 6.4
  const voice = score(trembling - 12 * average('fading') - 0.5) * hasTones * (1 - isWords)
  const hummed = score(-4 * Math.log10(average('bright') / 0.02))
  const plucked = score(40 * average('fading') - 3.3) * hasTones
  const isBeaten = score(20 * (rhythm(moments) - 0.6)) * (1 - hasTones)
  const held = score(-1.5 * trembling - 3) * hasTones * (1 - isWords)
  return {
    speech: isWords * isMouth * (1 - isBeaten),
    singing: voice * (1 - hummed),
    humming: voice * hummed,
    guitar: plucked,
    plucked_string_instrument: plucked,
    drum_kit: isBeaten,
    music: Math.max(plucked, isBeaten, held),
  }
}

export function hearFrames(samples: Float32Array): Frame[] {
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
