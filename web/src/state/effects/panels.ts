/*
 * Keeps how the library's panels are arranged and a few preferences, one field of the state for
 * each action. The layout is also written to storage.
 */
import { writeStored } from '../../lib/storage.ts'
import { type Effects, LAYOUT_KEY } from '../libraryState.ts'
import { withChanges } from '../withChanges.ts'

export const panels = {
  SET_DETAIL_VISIBLE: (state, { visible }) => withChanges(state, { detailPanelVisible: visible }),
  // Works from the current state, so a caller needn't know whether the panel is visible.
  TOGGLE_DETAIL: (state) => withChanges(state, { detailPanelVisible: !state.detailPanelVisible }),
  SET_VIEW_MODE: (state, { mode }) => withChanges(state, { viewMode: mode }),
  SET_STUDIO_PANEL: (state, { panel }) => withChanges(state, { studioPanel: panel }),
  SET_LIBRARY_LAYOUT(state, { layout }) {
    // Stored under LAYOUT_KEY, besides the copy in the state.
    writeStored(LAYOUT_KEY, layout)
    return withChanges(state, { libraryLayout: layout })
  },
  SHOW_MANAGE_TAGS: (state) => withChanges(state, { manageTagsHint: true }),
  DISMISS_MANAGE_TAGS: (state) => withChanges(state, { manageTagsHint: false }),
  SET_AUTO_ADVANCE: (state, { enabled }) => withChanges(state, { autoAdvanceOnReviewed: enabled }),
} satisfies Partial<Effects>
