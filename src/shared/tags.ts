/**
 * A recording's tags hold the user's own words beside the names the app keeps for itself. Tags are one tag whatever
 * their case; the app always writes its own as they stand here.
 */
export const KEEPERS_TAG = 'Keepers'
export const HOLD_TAG = 'Hold'
/** What the window calls the Hold tag. It's never stored, but no tag of the user's own may take the name. */
export const HOLD_DISPLAY_NAME = 'Maybe'
/** Put on a recording when a clip is first cut from it. It stays on this Mac, and a mined one can still be a keeper. */
export const MINED_TAG = 'Mined'

/** What the analysis heard. `text` is no longer written, but a stored one must still go at the next analysis. */
export const CATEGORY_TAGS = ['text', 'sung', 'guitar', 'spoken', 'music', 'keyboard', 'drums'] as const
export type CategoryTag = (typeof CATEGORY_TAGS)[number]

/** As the devices tell each other; the window's own word for the first is `keepers`. */
export type SyncedTriage = 'keep' | 'hold' | 'backlog'

const isOneOf = (names: readonly string[]) => {
  const keys = new Set(names.map((name) => name.toLowerCase()))
  return (tag: string) => keys.has(tag.toLowerCase())
}
const isKeepersTag = isOneOf([KEEPERS_TAG])
const isHoldTag = isOneOf([HOLD_TAG])

export const isMinedTag = isOneOf([MINED_TAG])
export const isCategoryTag = isOneOf(CATEGORY_TAGS)
export const isStoredTriageTag = isOneOf([KEEPERS_TAG, HOLD_TAG])
/** A stored tag that isn't the user's own. */
export const isStoredReservedTag = (tag: string) =>
  isStoredTriageTag(tag) || isMinedTag(tag) || isCategoryTag(tag)
/** A triage tag by its own name or the window's. */
export const isTriageTag = isOneOf([KEEPERS_TAG, HOLD_TAG, HOLD_DISPLAY_NAME])
/** A name no tag of the user's own may have. The window asks this one: there "Maybe" is never a user's tag. */
export const isReservedTag = (tag: string) => isStoredReservedTag(tag) || isTriageTag(tag)

export const isKeepersTagged = (tags: readonly string[]) => tags.some(isKeepersTag)
export const isHoldTagged = (tags: readonly string[]) => tags.some(isHoldTag)

export function tagsToTriageState(tags: readonly string[]): SyncedTriage {
  if (isKeepersTagged(tags)) return 'keep'
  return isHoldTagged(tags) ? 'hold' : 'backlog'
}

export const userTagsOf = (tags: readonly string[]) => tags.filter((tag) => !isStoredReservedTag(tag))
export const categoryTagsOf = (tags: readonly string[]) => tags.filter(isCategoryTag)

/**
 * The stored tags after an edit that was made to a list of them as it was known: what was added or taken off elsewhere
 * since stays so. Of two triage states the edit's own counts.
 */
export function tagsAfterEdit(
  stored: readonly string[],
  known: readonly string[],
  edited: readonly string[],
) {
  const [isStored, isKnown, isEdited] = [isOneOf(stored), isOneOf(known), isOneOf(edited)]
  const tags = [
    ...edited.filter((tag) => !isKnown(tag) || isStored(tag)),
    ...stored.filter((tag) => !isKnown(tag) && !isEdited(tag)),
  ]
  const givesTriage = edited.some((tag) => isStoredTriageTag(tag) && !isKnown(tag))
  return givesTriage ? tags.filter((tag) => !isStoredTriageTag(tag) || isEdited(tag)) : tags
}

/** One thing heard in a recording, as far as its tags care. */
export interface HeardComponent {
  label: string
  confidence?: number
  frameFraction?: number
}

const LABEL_TO_CATEGORY_TAG = new Map<string, CategoryTag>([
  ['Singing vocal', 'sung'],
  ['Humming vocal', 'sung'],
  ['Spoken voice', 'spoken'],
  ['Guitar', 'guitar'],
  ['Music', 'music'],
  ['Keyboard', 'keyboard'],
  ['Drums', 'drums'],
])

/** The category tags of what was heard, in the order of the components. */
export function deriveCategoryTags({ components }: { components: readonly HeardComponent[] }) {
  const heard = new Map<CategoryTag, { frames: number; certainty: number }>()
  for (const { label, frameFraction = 0, confidence = 0 } of components) {
    const tag = LABEL_TO_CATEGORY_TAG.get(label)
    if (!tag) continue
    const before = heard.get(tag)
    heard.set(tag, {
      frames: Math.max(before?.frames ?? 0, frameFraction),
      certainty: Math.max(before?.certainty ?? 0, confidence),
    })
  }

  // A recording is sung or spoken, never both; in doubt it's a song.
  const sung = heard.get('sung')
  const spoken = heard.get('spoken')
  if (sung && spoken) {
    const speaks =
      spoken.frames > sung.frames || (spoken.frames === sung.frames && spoken.certainty > sung.certainty)
    heard.delete(speaks ? 'sung' : 'spoken')
  }
  return [...heard.keys()]
}

/** The stored tags with their category tags replaced by the newly derived ones. */
export const mergeCategoryTags = (existing: readonly string[], derived: readonly string[]) => [
  ...existing.filter((tag) => !isCategoryTag(tag)),
  ...derived,
]
