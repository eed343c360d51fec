import { HOLD_DISPLAY_NAME, HOLD_TAG, isHoldTagged, isKeepersTagged, KEEPERS_TAG } from '#shared/tags.ts'

/** The user's first sorting of a recording, as the window's actions and filters name it. */
export type TriageState = 'keepers' | 'hold' | 'backlog'

/** Where a recording stands in every order but those by date: keepers, then the unsorted, then what's on hold. */
export function triageTier(tags: readonly string[]) {
  if (isKeepersTagged(tags)) return 0
  return isHoldTagged(tags) ? 2 : 1
}

/** The backlog has no tag of its own. */
const TRIAGE_TAGS = { keepers: [KEEPERS_TAG], hold: [HOLD_TAG], backlog: [] }

export const applyTriageTags = (tags: readonly string[], triage: TriageState): readonly string[] => [
  ...tags.filter((tag) => !isKeepersTagged([tag]) && !isHoldTagged([tag])),
  ...TRIAGE_TAGS[triage],
]

/** What the screens call the two triage tags. The stored tags keep their names whatever is shown. */
export interface TriageLabels {
  keepers: string
  hold: string
}

export const DEFAULT_TRIAGE_LABELS: TriageLabels = { keepers: KEEPERS_TAG, hold: HOLD_DISPLAY_NAME }

/** A name the user left empty is the default again. */
export const triageLabelsWithDefaults = (
  stored: Partial<TriageLabels> | null | undefined,
  defaults: TriageLabels,
): TriageLabels => ({
  keepers: stored?.keepers?.trim() || defaults.keepers,
  hold: stored?.hold?.trim() || defaults.hold,
})

/** A tag of the user's own by that name couldn't be told from the triage tag. */
export function isTriageLabelName(name: string, { keepers, hold }: TriageLabels) {
  const typed = name.trim().toLowerCase()
  return typed === keepers.toLowerCase() || typed === hold.toLowerCase()
}
