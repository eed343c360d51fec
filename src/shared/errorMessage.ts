/** Anything can be thrown, also what isn't an Error. */
export const errorMessage = (error: unknown) => (error instanceof Error ? error.message : String(error))
