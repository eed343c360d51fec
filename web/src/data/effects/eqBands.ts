import { intoRange, type Range } from './range.ts'

/** The bands of the equaliser by their middle, in Hz. */
export const EQ_FREQUENCIES = [
  60, 80, 100, 125, 160, 200, 250, 315, 400, 500, 630, 800, 1000, 1250, 1600, 2500, 3000, 4000, 5000, 6000,
  8000, 10000, 12000,
] as const
/** Those that gains were once stored for. */
const EARLIER_FREQUENCIES: readonly number[] = [...EQ_FREQUENCIES.slice(0, 15), 2500, 5000, 10000]

export const BAND_GAIN: Range = { min: -20, max: 10, step: 1 }

/** Takes some of the nose out of a phone's recording. */
export const DEFAULT_GAINS: readonly number[] = [
  0, 0, 0, 0, 0, 0, 0, 0, 0, -2, -3, -4, -5, -6, -6, -6, -5, -4, -2, 0, 0, 0, 0,
]

/** How narrow each band is: it reaches as far as its neighbours. The outermost have one a third of an octave away. */
export const eqBandQs = EQ_FREQUENCIES.map((frequency, band) => {
  const below = EQ_FREQUENCIES[band - 1] ?? frequency / 2 ** (1 / 3)
  const above = EQ_FREQUENCIES[band + 1] ?? frequency * 2 ** (1 / 3)
  const width = Math.sqrt(above / below)
  return Math.sqrt(width) / (width - 1)
})

const [first, second] = EQ_FREQUENCIES
/** With a band more at either end, as far away as the next one. */
const widened = [first ** 2 / second, ...EQ_FREQUENCIES, 12000 ** 2 / 10000]
/** Where the bands meet, and the outer edges of the first and the last. */
export const eqBandEdges = widened.slice(1).map((above, band) => Math.sqrt(above * (widened[band] ?? above)))

/** The gain of each band, whatever bands it was stored for. */
export function migrateStoredGains(stored: readonly unknown[]): readonly number[] {
  const gains = stored.map((gain) => intoRange(Number(gain) || 0, BAND_GAIN))
  if (gains.length === EQ_FREQUENCIES.length) return gains
  if (gains.length !== EARLIER_FREQUENCIES.length) return DEFAULT_GAINS
  return EQ_FREQUENCIES.map((frequency) => gains[EARLIER_FREQUENCIES.indexOf(frequency)] ?? 0)
}
