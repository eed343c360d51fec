import type { WritableIndex } from '../database/access.ts'
import { getRecordingStates } from '../database/recordingState.ts'
import { listTakes, setTakeFamilyName } from '../database/takes.ts'
import {
  getTitleSuggestion,
  getTitleSuggestionsByIds,
  updateUserTitle,
} from '../database/titleSuggestions.ts'
import { withTransaction } from '../database/transaction.ts'
import { logger } from '../diagnostics/logger.ts'
import { takeName } from '../shared/takes.ts'
import { changeTakeSidecar } from '../takes/folder.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { shownTitleFor } from './shownTitle.ts'

export interface FollowedTitle {
  sourceId: string
  from: string
  to: string
}

/**
 * Renames the takes of a family whose first track has a new title. A take that isn't called what its family last called
 * it was named by the user and keeps that name. `familyTitle` answers undefined for a first track it knows nothing of:
 * its takes stay as they are.
 */
export function followFamilyTitles(
  index: WritableIndex,
  familyTitle: (familySourceId: string) => string | null | undefined,
  takesFolder: string,
) {
  const takes = listTakes(index)
  const ids = [...takes.keys()]
  const states = getRecordingStates(index, ids)
  const titles = getTitleSuggestionsByIds(index, ids)
  const followed: FollowedTitle[] = []
  for (const { sourceId, familySourceId, takeNumber, familyName } of takes.values()) {
    if (familyName === null || states.get(sourceId) === 'deleted') continue
    if (titles.get(sourceId)?.suggestedTitle !== familyName) continue
    const title = familyTitle(familySourceId)
    if (title === undefined) continue
    const name = takeName(title, takeNumber)
    if (name === familyName) continue
    withTransaction(index, () => {
      // Another process may have stored the user's own name for it meanwhile.
      if (getTitleSuggestion(index, sourceId)?.suggestedTitle !== familyName) return
      updateUserTitle(index, sourceId, name, name)
      setTakeFamilyName(index, sourceId, name, title)
      changeTakeSidecar(takesFolder, sourceId, { title: name })
      followed.push({ sourceId, from: familyName, to: name })
    })
  }
  if (followed.length) logger.info('take.followed_original', { takes: followed.length })
  return followed
}

/** Renames the takes of every family whose first track has a new title, by the titles that people see. */
export function followFamilyTitlesIn(
  index: WritableIndex,
  library: readonly VoiceMemoRecord[],
  takesFolder: string,
) {
  const families = new Set(Array.from(listTakes(index).values(), ({ familySourceId }) => familySourceId))
  const firstTracks = library.filter(({ sourceId }) => families.has(sourceId))
  const suggestions = getTitleSuggestionsByIds(
    index,
    firstTracks.map(({ sourceId }) => sourceId),
  )
  const titles = new Map(
    firstTracks.map((track) => [track.sourceId, shownTitleFor(track, suggestions.get(track.sourceId))]),
  )
  return followFamilyTitles(index, (id) => titles.get(id), takesFolder)
}
