import { meterLevel } from '../../data/effects/levels.ts'

export const METER_SEGMENTS = 14

/** How much of the last level is left at each look. */
const FALL = 0.82

/** Shows a new peak at once and lets it fall slowly, so that it can be seen. */
export class PeakMeter {
  #peak = 0
  #shown = 0

  store(level: number) {
    this.#peak = Math.max(this.#peak, level)
  }

  read() {
    const [peak, shown] = [this.#peak, this.#shown]
    this.#shown = peak > shown ? peak : shown * FALL + peak * (1 - FALL)
    this.#peak = 0
    return this.#shown
  }
}

/** From 0 to 1, as the output's meter shows it. What clips reads 1: that's what the meter warns of. */
export function levelOf(samples: Float32Array) {
  let peak = 0
  for (const sample of samples) if (Math.abs(sample) > peak) peak = Math.abs(sample)
  return meterLevel(peak)
}

export function meterSegmentColor(level: number, index: number) {
  const threshold = (index + 1) / METER_SEGMENTS
  if (level < threshold) return 'off'
  if (threshold > 0.9) return 'red'
  return threshold > 0.75 ? 'orange' : 'green'
}
