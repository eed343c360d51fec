import { watched } from '../lib/watched.ts'

/** The keys of the tracks whose words, as the user sees them, couldn't be saved. The editor of words keeps it. */
export const refusedWords = watched<ReadonlySet<string>>(new Set())

/** The key of the track whose words the panel shows. It says there itself why they aren't saved. */
export const shownWords = watched<string | null>(null)
