/** What a slider offers, and a stored number keeps to. */
export interface Range {
  min: number
  max: number
  step: number
}

export const intoRange = (value: number, { min, max, step }: Range) =>
  // 0 isn't the same as -0, which rounding also gives.
  Math.min(max, Math.max(min, Math.round(value / step) * step)) || 0
