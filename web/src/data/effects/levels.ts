import { gainToDb } from './decibels.ts'
import { eqBandEdges } from './eqBands.ts'

/** Under it a band counts as still. */
const STILL = 6

/** How much there is in each band of the equaliser, from 0 to 1, by a spectrum whose values are so many Hz apart. */
export const bandLevels = (spectrum: Uint8Array, hzApart: number) =>
  eqBandEdges.slice(1).map((edge, band) => {
    const first = Math.max(1, Math.floor((eqBandEdges[band] ?? 0) / hzApart))
    const values = spectrum.subarray(first, Math.max(first + 1, Math.ceil(edge / hzApart)))
    const average = values.reduce((sum, value) => sum + value, 0) / (values.length || 1)
    return average < STILL ? 0 : average / 255
  })

export const QUIETEST_DB = -60

/** A level on the output's meter, from 0 to 1. */
export const meterLevel = (peak: number) => Math.min(1, Math.max(0, 1 - gainToDb(peak) / QUIETEST_DB))

/** What the meter shows at a level. */
export const meterDb = (level: number) => Math.round(QUIETEST_DB * (1 - level)) || 0

export const meterText = (level: number) => (meterDb(level) === QUIETEST_DB ? '−∞' : `${meterDb(level)} dB`)
