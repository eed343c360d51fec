/** The screens that may make macOS ask whether the app may read Notes. The second looks again while the answer is no. */
export const NOTES_ACCESS_SOURCES = ['wizard', 'wizard-recheck', 'settings'] as const
export type NotesAccessSource = (typeof NOTES_ACCESS_SOURCES)[number]

export type NotesAccessStatus = 'granted' | 'not_authorized' | 'failed' | 'unsupported'
