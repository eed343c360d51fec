/** One pure tone within a sound, followed from moment to moment for as long as it's heard. */
export interface Tone {
  /** The moment it was first heard in. */
  start: number
  /** What it was like in that moment and each one after. */
  cents: number[]
  decibels: number[]
  powers: number[]
}

interface Peak {
  bin: number
  cents: number
  decibels: number
  power: number
}

/** What is this much weaker than the strongest tone is a trace that measuring leaves. */
const FAINTEST = 1e-4
const INAUDIBLE = 1e-11

/** The strongest hold nearly all of a sound. */
const MOST_TONES = 20

/** How far a tone may be from where it was a moment ago. Voices go no faster; further up, noise would do as well. */
const reachInCents = (bin: number) => Math.min(50, 1200 * Math.log2(1 + 2 / bin))

const decibelsOf = (power: number) => 10 * Math.log10(power + 1e-16)

function findPeaks(spectrum: Float64Array, from: number, to: number) {
  let strongest = 0
  for (let bin = from; bin < to; bin++) strongest = Math.max(strongest, spectrum[bin] as number)
  const faintest = Math.max(strongest * FAINTEST, INAUDIBLE)
  const peaks: Peak[] = []
  for (let bin = from; bin < to; bin++) {
    const power = spectrum[bin] as number
    const below = spectrum[bin - 1] as number
    const above = spectrum[bin + 1] as number
    if (power < faintest || power <= below || power < above) continue
    // The true top lies between the bins, where a parabola through the three has its own.
    const [left, top, right] = [decibelsOf(below), decibelsOf(power), decibelsOf(above)]
    const offset = (left - right) / (2 * (left - 2 * top + right))
    peaks.push({
      bin,
      cents: 1200 * Math.log2(bin + offset),
      decibels: top - ((left - right) * offset) / 4,
      power: below + power + above,
    })
  }
  return peaks.sort((one, other) => other.power - one.power).slice(0, MOST_TONES)
}

/** Makes a function that takes one moment's spectrum after the other, and gathers the tones in the list. */
export function makeToneFollower(tones: Tone[], from: number, to: number) {
  let heard: Tone[] = []
  return (spectrum: Float64Array, moment: number) => {
    heard = findPeaks(spectrum, from, to).map(({ bin, cents, decibels, power }) => {
      let tone: Tone | undefined
      let nearest = reachInCents(bin)
      for (const candidate of heard) {
        // One that a stronger peak has taken already reaches into this moment.
        const isFree = candidate.start + candidate.cents.length === moment
        const distance = Math.abs((candidate.cents.at(-1) as number) - cents)
        if (!isFree || distance >= nearest) continue
        nearest = distance
        tone = candidate
      }
      if (!tone) {
        tone = { start: moment, cents: [], decibels: [], powers: [] }
        tones.push(tone)
      }
      tone.cents.push(cents)
      tone.decibels.push(decibels)
      tone.powers.push(power)
      return tone
    })
  }
}
