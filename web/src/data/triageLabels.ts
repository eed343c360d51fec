import { HOLD_DISPLAY_NAME, KEEPERS_TAG } from '#shared/tags.ts'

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
