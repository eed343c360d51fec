/** The shares of the library, by the size of its audio, that the user can have processed. */
export const LIBRARY_PERCENTS = [5, 10, 25, 50, 100] as const
export type LibraryPercent = (typeof LIBRARY_PERCENTS)[number]

/** Null for whatever else was sent: nothing is processed then. */
export const libraryPercentChoice = (value: unknown): LibraryPercent | null =>
  LIBRARY_PERCENTS.find((percent) => percent === value) ?? null
