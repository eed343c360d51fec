/**
 * Passes a string through unchanged and answers anything else with `otherwise`.
 */
export const textOr = <T>(value: unknown, otherwise: T) => (typeof value === 'string' ? value : otherwise)
