/** Does a note hold lyrics? */
export type LyricVerdict = 'lyrics' | 'maybe' | 'not'

/** The user's own word on that. */
export type LyricOverride = 'lyrics' | 'not'

/** How the user sorted a note; null everywhere means unsorted. */
export type NoteTriage = 'keep' | 'hold' | 'trash'

export type NoteLinkTargetKind = 'recording' | 'group'
