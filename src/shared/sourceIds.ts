/**
 * A source id names one recording everywhere: in the index, in sync ops, on the wire and in file names.
 * Voice Memos ids are UUIDs; everything else carries the prefix of where it was made.
 */
export const PHONE_PREFIX = 'phone:'
export const TAKE_PREFIX = 'take:'
export const NEW_RECORDING_PREFIX = 'rec:'
export const WORDS_ONLY_PREFIX = 'note:'
export const SNIPPET_PREFIX = 'snip:'

/** The source that lists this Mac's own Voice Memos. */
export const SYNCED_STORE_DEVICE_ID = 'mac-synced-store'

export const isPhoneId = (id: string) => id.startsWith(PHONE_PREFIX)
export const isTakeId = (id: string) => id.startsWith(TAKE_PREFIX)
export const isNewRecordingId = (id: string) => id.startsWith(NEW_RECORDING_PREFIX)
export const isWordsOnlyId = (id: string) => id.startsWith(WORDS_ONLY_PREFIX)
export const isSnippetId = (id: string) => id.startsWith(SNIPPET_PREFIX)

/** What the app recorded or cut itself. Nothing outside the app can rename these, so deleting them is final. */
export const isAppOwnedSourceId = (id: string) => isTakeId(id) || isNewRecordingId(id) || isSnippetId(id)

/** Everything the user made in the app; no reset removes it. */
export const USER_MADE_PREFIXES = [TAKE_PREFIX, NEW_RECORDING_PREFIX, WORDS_ONLY_PREFIX, SNIPPET_PREFIX]

export const isUserMadeSourceId = (id: string) => USER_MADE_PREFIXES.some((prefix) => id.startsWith(prefix))

/** Recordings of the phone have no names on this Mac that they could come back under. */
export const tombstonesApplyTo = (id: string) => !isPhoneId(id)

/** File systems dislike ":", so it becomes "-" in every file name made from an id. */
export const fileStemForSourceId = (id: string) => id.replaceAll(':', '-')

/** Ids also come from files of other devices. Only one that is a single plain name may be part of a path. */
export const isPlainSegment = (name: string) =>
  !['', '.', '..'].includes(name) && !['/', '\\', '\0'].some((character) => name.includes(character))
