/** Tags the app offers before the user has any. */
export const AVAILABLE_TAGS = [
  'Chorus',
  'Verse',
  'Bridge',
  'Hook',
  'Acoustic',
  'Electric',
  'Finish This',
] as const

/** Both count the user's own tags alone. */
export const MAX_LIBRARY_TAGS = 15
export const MAX_TAGS_PER_SONG = 4
