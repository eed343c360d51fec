import { parseWelcomePage } from '#shared/setupPage.ts'
import type { UiRecording } from '../../data/types.ts'

export interface TourStep {
  lines: string[]
  /** Finds what the step speaks of; without it the step stands in the middle of the window. */
  anchor: string | null
  /** What it speaks of is part of an open track, and says most about one that has been processed. */
  needsTrack: boolean
}

/** The tour writes above these buttons what they do. */
export const LABELLED_ANCHOR = '[data-help="notebook-track/keep-hold-and-trash"]'

/** By the step's place. */
const TOUR_ANCHORS = ['[data-help="notebook-track/lyrics"]', LABELLED_ANCHOR, '[data-tour="help"]']

/** Each bullet of the tips is a step. */
export function tourSteps(tips: string): TourStep[] {
  const bullets = parseWelcomePage(tips).blocks.flatMap((block) => (block.kind === 'list' ? block.items : []))
  return bullets.map((lines, place) => {
    const anchor = TOUR_ANCHORS[place] ?? null
    return { lines, anchor, needsTrack: anchor?.includes('notebook-track') ?? false }
  })
}

/** The track to open for a step that needs one. */
export function tourTrack(
  recordings: readonly Pick<UiRecording, 'id' | 'transcribedAt'>[],
  activeId: string | null,
) {
  const processed = recordings.filter(({ transcribedAt }) => transcribedAt)
  return (processed.find(({ id }) => id === activeId) ?? processed[0])?.id ?? null
}
