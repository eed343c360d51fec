/**
 * Lets finite numbers through, 0 included; numeric strings, NaN and infinities give undefined.
 */
export const finiteNumber = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined
