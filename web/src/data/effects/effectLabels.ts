/** As on the front of an equaliser: 315, 1.25k. */
export const formatFrequency = (hz: number) =>
  hz < 1000 ? `${Math.round(hz)}` : `${Math.round(hz / 10) / 100}k`

/**
 * Zero gets no plus: 3 reads "+3 dB", 0 reads "0 dB".
 */
export const formatDb = (db: number) => `${db > 0 ? '+' : ''}${db} dB`

/**
 * 0.003 reads "3 ms", and from one second on it is "1.00 s".
 */
export const formatCompTime = (seconds: number) =>
  seconds < 1 ? `${Math.round(seconds * 1000)} ms` : `${seconds.toFixed(2)} s`

export const formatRatio = (ratio: number) => `${Math.round(ratio * 10) / 10}:1`

export const formatPercent = (percent: number) => `${Math.round(percent)}%`
