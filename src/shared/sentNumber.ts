/** The number that a value in a JSON body stands for, also when a form sent it as text; NaN when it's none. */
export function numberFrom(value: unknown) {
  if (typeof value === 'object' && value !== null) return Number.NaN
  // Only decimal numbers count: Number() also reads "0x10".
  return typeof value === 'string' && /[box]/i.test(value) ? Number.NaN : Number(value)
}
