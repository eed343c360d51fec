/**
 * Accepts a value only when it's an array of nothing but strings; an empty array passes.
 */
export const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((entry) => typeof entry === 'string')
