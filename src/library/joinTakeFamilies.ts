import { mergedFromSnapshot, readLibrarySnapshot } from '../container/librarySnapshot.ts'
import type { WritableIndex } from '../database/access.ts'
import { getTitleSuggestion } from '../database/titleSuggestions.ts'
import { CONTAINER_LIBRARY_SNAPSHOT_PATH } from '../filesystem/paths.ts'
import { adoptNotes } from '../takes/adoptNotes.ts'
import { markTrashedTakesDeleted, republishTakeDeletions } from '../takes/deletedTakes.ts'
import { joinFamilies } from '../takes/families.ts'
import { followFamilyTitlesIn } from './followTitles.ts'
import type { Library } from './library.ts'
import { shownTitleFor } from './shownTitle.ts'

/** Brings the index up to what the takes folder holds: who is whose take, what it's called, which are gone. */
export async function joinTakeFamilies(index: WritableIndex, library: Library, takesFolder: string) {
  // Nobody may find a track any more whose words have just gone to a recording.
  if (adoptNotes(index, takesFolder).length) library.refresh()
  await joinFamilies(index, takesFolder, async (familySourceId) => {
    const track = await library.findWhole(familySourceId)
    return track && shownTitleFor(track, getTitleSuggestion(index, track.sourceId))
  })
  markTrashedTakesDeleted(index, takesFolder)
  const container = readLibrarySnapshot(CONTAINER_LIBRARY_SNAPSHOT_PATH)
  if (container) {
    const merged = mergedFromSnapshot(container)
    republishTakeDeletions(index, (sourceId) => merged.get(sourceId)?.state.value)
  }
  followFamilyTitlesIn(index, (await library.list()).records, takesFolder)
}
