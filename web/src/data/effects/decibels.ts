export const dbToGain = (db: number) => 10 ** (db / 20)

/** Silence counts as -100 dB. */
export const gainToDb = (gain: number) => (gain > 0 ? 20 * Math.log10(gain) : -100)
