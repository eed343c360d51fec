/** Seconds to the millisecond, and levels as finely as they can be seen. */
export const threeDecimals = (value: number) => Math.round(value * 1000) / 1000
