/** How far the strip reaches to either side. */
export const STRIP_CENTS = 50

/** Hundredths of a half tone, below 0 where it's flat. */
export const centsOff = (frequency: number, target: number) => 1200 * Math.log2(frequency / target)

export const centsLabel = (cents: number) => (cents < 0 ? `−${-cents}` : cents > 0 ? `+${cents}` : '0')

/** What the strip can show of it. */
export const stripCents = (cents: number) => Math.min(STRIP_CENTS, Math.max(-STRIP_CENTS, cents))

/** Where that is on the strip, from 0 to 100. */
export const stripPercent = (cents: number) => 50 + stripCents(cents)
