import { centsOff } from './cents.ts'
import { nearestString, type Tuning } from './tunings.ts'

export const IN_TUNE_CENTS = 3
const IN_TUNE_HOLD_MS = 500
/** A note may fade, or be talked over, for as long. */
const READING_FADE_MS = 1000
/** A third of a second. */
const MEDIAN_OF = 7
const EASE_MIN = 0.2
/** A note so far from the shown one is shown at once: somebody turns a peg. */
const EASE_FULL_CENTS = 10
const NEW_NOTE_CENTS = 40

export interface TunerReading {
  /** Which string of the tuning it's for. */
  string: number
  frequency: number
  /** Whole ones, from that string. */
  cents: number
  inTune: boolean
}

/** Would they look the same? */
export const sameTunerReading = (a: TunerReading | null, b: TunerReading | null) =>
  a?.string === b?.string && a?.cents === b?.cents && a?.inTune === b?.inTune

function median(values: readonly number[]) {
  const sorted = values.toSorted((a, b) => a - b)
  const middle = sorted.length / 2
  return ((sorted[Math.ceil(middle) - 1] ?? 0) + (sorted[Math.floor(middle)] ?? 0)) / 2
}

/**
 * Makes a calm needle of what the detector finds. The median drops a pluck's sharp beginning and a stray octave; what is
 * left of the trembling is damped.
 */
export class TunerSmoother {
  #tuning: Tuning
  #locked: number | null
  #recent: number[] = []
  /** Where the needle is. */
  #shown: number | null = null
  #lastHeard = Number.NEGATIVE_INFINITY
  #inTuneSince: number | null = null

  constructor(tuning: Tuning, locked: number | null = null) {
    this.#tuning = tuning
    this.#locked = locked
  }

  configure(tuning: Tuning, locked: number | null) {
    if (tuning === this.#tuning && locked === this.#locked) return
    this.#tuning = tuning
    this.#locked = locked
    this.#inTuneSince = null
  }

  reset() {
    this.#recent = []
    this.#shown = null
    this.#lastHeard = Number.NEGATIVE_INFINITY
    this.#inTuneSince = null
  }

  /** What the detector found at a time, and what to show then. */
  push(frequency: number | null, now: number): TunerReading | null {
    if (frequency) {
      this.#lastHeard = now
      this.#recent = [...this.#recent, frequency].slice(-MEDIAN_OF)
      // A stray one alone is no note.
      if (this.#recent.length > MEDIAN_OF / 2) this.#follow(median(this.#recent))
    } else if (now - this.#lastHeard >= READING_FADE_MS) this.reset()
    return this.#read(now)
  }

  #follow(heard: number) {
    const shown = this.#shown ?? heard
    const away = centsOff(heard, shown)
    // One string may be as well in tune as the one before it.
    if (Math.abs(away) > NEW_NOTE_CENTS) this.#inTuneSince = null
    const ease = Math.min(1, Math.max(EASE_MIN, Math.abs(away) / EASE_FULL_CENTS))
    this.#shown = shown * 2 ** ((ease * away) / 1200)
  }

  #read(now: number): TunerReading | null {
    const frequency = this.#shown
    if (frequency === null) return null
    const string = this.#locked ?? nearestString(frequency, this.#tuning)
    const exact = centsOff(frequency, this.#tuning.strings[string]?.frequency ?? frequency)
    if (Math.abs(exact) <= IN_TUNE_CENTS) this.#inTuneSince ??= now
    else this.#inTuneSince = null
    return {
      string,
      frequency,
      // Not the 0 below 0.
      cents: Math.round(exact) || 0,
      inTune: this.#inTuneSince !== null && now - this.#inTuneSince >= IN_TUNE_HOLD_MS,
    }
  }
}
