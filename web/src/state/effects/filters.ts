/*
 * Stores what the list is narrowed by, searched for and sorted by. Tag, group and triage go
 * through oneOfThree, which empties its three fields before setting the wanted one; the other
 * filters combine freely with them. Changing a filter also clears the selection.
 */
import type { Effects, LibraryState } from '../libraryState.ts'
import { withChanges } from '../withChanges.ts'

/** A tag, a song group and a triage tier are looked at one at a time. */
const oneOfThree = (state: LibraryState, wanted: Partial<LibraryState>) =>
  withChanges(state, { tagFilter: null, groupFilter: null, triageFilter: null, selectedIds: [], ...wanted })

export const filters = {
  SET_SIDEBAR_FILTER: (state, { filter }) => withChanges(state, { sidebarFilter: filter, selectedIds: [] }),
  // Passing null here leaves all three empty, since the wanted value is spread over the cleared
  // ones.
  SET_TAG_FILTER: (state, { tag }) => oneOfThree(state, { tagFilter: tag }),
  SET_GROUP_FILTER: (state, { groupId }) => oneOfThree(state, { groupFilter: groupId }),
  SET_TRIAGE_FILTER: (state, { triage }) => oneOfThree(state, { triageFilter: triage }),
  // A rating shares the field of the triage tiers, so either replaces the other.
  SET_RATING_FILTER: (state, { rating }) => oneOfThree(state, { triageFilter: rating }),
  SET_DATE_FILTER: (state, { dateFilter }) => withChanges(state, { dateFilter, selectedIds: [] }),
  SET_CATEGORY_FILTER: (state, { category }) =>
    withChanges(state, { categoryFilter: category, selectedIds: [] }),
  SET_CONTENT_STYLE_FILTER: (state, { contentStyle }) =>
    withChanges(state, { contentStyleFilter: contentStyle, selectedIds: [] }),
  // Search and sort leave the selection as it is.
  SET_SEARCH: (state, { search }) => withChanges(state, { search }),
  SET_SORT: (state, { sort }) => withChanges(state, { sort }),
} satisfies Partial<Effects>
