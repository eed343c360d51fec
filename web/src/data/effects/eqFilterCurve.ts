import { dbToGain } from './decibels.ts'
import { BAND_GAIN, EQ_FREQUENCIES } from './eqBands.ts'

/** The pass filters as lines over the sliders of the equaliser, whose bands stand evenly though their pitches don't. */

export type PassFilter = 'highpass' | 'lowpass'

/** How much the pass filters lift what lies at their edge, in dB, as the browser's filters take it. */
// biome-ignore lint/suspicious/noApproximativeNumericConstant: decibels, which have nothing to do with that root
export const PASS_FILTER_RESONANCE = 0.707
const Q = dbToGain(PASS_FILTER_RESONANCE)

const STEPS = 48

/** What a filter does to a frequency, in dB. */
export function passFilterDb(kind: PassFilter, cutoffHz: number, hz: number) {
  const ratio = kind === 'highpass' ? hz / cutoffHz : cutoffHz / hz
  const magnitude = ratio ** 2 / Math.hypot(1 - ratio ** 2, ratio / Q)
  return 20 * Math.log10(Math.max(magnitude, 1e-6))
}

/** Where a filter has taken away so much: `passFilterDb` solved for the frequency. */
export function frequencyAtCut(kind: PassFilter, cutoffHz: number, db: number) {
  const power = dbToGain(db) ** 2
  const half = (power * (1 / Q ** 2 - 2)) / 2
  const ratio = Math.sqrt((half + Math.sqrt(half ** 2 + power * (1 - power))) / (1 - power))
  return kind === 'highpass' ? cutoffHz * ratio : cutoffHz / ratio
}

/** Between the middles of two bands by octaves, and beyond the outermost as between the last two. */
export function frequencyToX(hz: number, centers: readonly number[]) {
  const above = EQ_FREQUENCIES.findIndex((band, at) => at > 0 && (hz <= band || at === centers.length - 1))
  const [low = hz, high = hz] = EQ_FREQUENCIES.slice(above - 1)
  const [left = 0, right = left] = centers.slice(above - 1)
  return left + ((right - left) * Math.log2(hz / low)) / Math.log2(high / low)
}

export const gainToY = (db: number, height: number) =>
  ((BAND_GAIN.max - Math.min(BAND_GAIN.max, Math.max(BAND_GAIN.min, db))) / (BAND_GAIN.max - BAND_GAIN.min)) *
  height

/**
 * A filter as a shoulder: level where it begins to cut, upright at the bottom of the sliders. `area` is what lies under
 * it. Null when it begins and ends beyond them.
 */
export function filterCurve(
  kind: PassFilter,
  cutoffHz: number,
  centers: readonly number[],
  width: number,
  height: number,
) {
  const startX = frequencyToX(cutoffHz, centers)
  const endX = frequencyToX(frequencyAtCut(kind, cutoffHz, BAND_GAIN.min), centers)
  const startY = gainToY(0, height)
  const points = Array.from({ length: STEPS + 1 }, (_, step) => {
    const angle = ((STEPS - step) / STEPS) * (Math.PI / 2)
    return [
      startX + (endX - startX) * Math.sin(angle),
      startY + (height - startY) * (1 - Math.cos(angle)),
    ] as const
  }).filter(([x]) => x >= 0 && x <= width)

  const [first, last] = [points[0], points.at(-1)]
  if (!first || !last || points.length < 2) return null
  const path = (...corners: readonly (readonly [number, number])[]) =>
    corners.map(([x, y]) => `${Math.round(x * 10) / 10} ${Math.round(y * 10) / 10}`).join(' L')
  const line = `M${path(...points)}`
  return { line, area: `${line} L${path([last[0], height], [first[0], height])} Z` }
}
