import { partTitle } from '../audio/cut.ts'
import { getTitleSuggestion } from '../database/titleSuggestions.ts'
import { shownTitleFor } from '../library/shownTitle.ts'
import type { ServerState } from './serverState.ts'

/** What people call a recording, or a part of it; null when there is no such recording, or it has no title. */
export async function titleToShare(
  { library, withIndex }: ServerState,
  recordingId: string,
  isPart: boolean,
) {
  const recording = await library.findWhole(recordingId)
  if (!recording) return null
  const title = withIndex((index) => shownTitleFor(recording, getTitleSuggestion(index, recording.sourceId)))
  return isPart ? partTitle(title) : title
}
