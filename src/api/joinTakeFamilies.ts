/*
 * Takes the index through one pass over the takes folder: notes are adopted, families joined,
 * trashed takes marked deleted, deletions published again and titles followed. The steps run one
 * after another on a single index handle, which is opened here and closed at the end, even when a
 * step throws. A server whose startup isn't ok gets no pass.
 */
import { mergedFromSnapshot, readLibrarySnapshot } from '../container/librarySnapshot.ts'
import { getTitleSuggestion } from '../database/titles.ts'
import { CONTAINER_LIBRARY_SNAPSHOT_PATH } from '../filesystem/paths.ts'
import { adoptNotes } from '../takes/adoptNotes.ts'
import { markTrashedTakesDeleted, republishTakeDeletions } from '../takes/deletedTakes.ts'
import { joinFamilies } from '../takes/families.ts'
import { followFamilyTitlesIn } from '../takes/followTitles.ts'
import { shownTitleFor } from '../voice-memos/shownTitle.ts'
import { DEFAULT_LIMIT, type ServerState } from './serverState.ts'

/** Brings the index up to what the takes folder holds: who is whose take, what it's called, which are gone. */
export async function joinTakeFamilies(server: ServerState) {
  if (server.startup.kind !== 'ok') return
  const { folder } = server.takes
  const index = server.openIndex()
  try {
    adoptNotes(index, folder)
    await joinFamilies(index, folder, async (familySourceId) => {
      // A family whose recording isn't found hands on the empty result instead of a title.
      const track = await server.findRecording(familySourceId)
      return track && shownTitleFor(track, getTitleSuggestion(index, track.sourceId))
    })
    markTrashedTakesDeleted(index, folder)
    const container = readLibrarySnapshot(CONTAINER_LIBRARY_SNAPSHOT_PATH)
    // Without a snapshot the titles are still followed.
    if (container) {
      const merged = mergedFromSnapshot(container)
      republishTakeDeletions(index, (sourceId) => merged.get(sourceId)?.state.value)
    }
    followFamilyTitlesIn(index, await server.source.listRecordings({ limit: DEFAULT_LIMIT }), folder)
  } finally {
    index.close()
  }
}
