/*
 * Decides which recording is open, which ones are chosen, and where a step up or down the list
 * leads. The open one (activeRecordingId) and the chosen ones (selectedIds) are separate, and a
 * handler may change one without the other. Stepping starts at the row that openRowId finds and
 * takes playback along if that row was playing.
 */
import { listRowId } from '../../data/takeFamilies.ts'
import type { Effects, LibraryState } from '../libraryState.ts'
import { withChanges } from '../withChanges.ts'
import { playingFromStart } from './playback.ts'

/** The row that stands for the open recording; a take's is mostly its original's. */
export function openRowId({ recordings, activeRecordingId }: LibraryState, listed: readonly string[]) {
  const open = recordings.find(({ id }) => id === activeRecordingId)
  return open ? listRowId(open, new Set(listed)) : null
}

export const selection = {
  SELECT_RECORDING: (state, { id }) =>
    withChanges(state, { activeRecordingId: id, detailPanelVisible: true }),
  CLEAR_ACTIVE: (state) => withChanges(state, { activeRecordingId: null }),
  SELECT_ONLY: (state, { id }) => withChanges(state, { selectedIds: [id], activeRecordingId: id }),

  /** The first choice takes the open recording along: the user clicked that one first. */
  TOGGLE_CHECKBOX(state, { id }) {
    const { selectedIds, activeRecordingId } = state
    if (selectedIds.includes(id)) {
      return withChanges(state, { selectedIds: selectedIds.filter((selected) => selected !== id) })
    }
    // With C open and nothing chosen, a click on A gives ['C', 'A']. If A itself is open this
    // stays empty, or A would be listed twice.
    const first = activeRecordingId !== null && activeRecordingId !== id ? [activeRecordingId] : []
    return withChanges(state, { selectedIds: [...(selectedIds.length ? selectedIds : first), id] })
  },

  SELECT_ALL_VISIBLE: (state, { ids }) => withChanges(state, { selectedIds: ids }),
  CLEAR_SELECTION: (state) => withChanges(state, { selectedIds: [] }),

  SELECT_RELATIVE(state, { visibleIds, direction, fromId }) {
    // The caller's fromId counts only when openRowId finds no row.
    const from = openRowId(state, visibleIds) ?? fromId ?? state.activeRecordingId
    const at = from === null ? -1 : visibleIds.indexOf(from)
    // A start outside the list has index -1, so down opens the first row and up the last. At the
    // ends the index runs out and `from` stays: in three rows, 2 + 1 finds nothing, and neither
    // does 0 - 1, because brackets don't count from the back as at() does.
    const next = at < 0 ? visibleIds.at(direction === 1 ? 0 : -1) : (visibleIds[at + direction] ?? from)
    // An empty list has no row to open.
    if (!next) return state
    const { recordingId, playing } = state.playback
    // At an end of the list next equals from; what plays there runs on instead of starting over.
    const playsOn = playing && recordingId === from && next !== from
    return withChanges(state, {
      activeRecordingId: next,
      detailPanelVisible: true,
      ...(playsOn && { playback: playingFromStart(state, next) }),
    })
  },
} satisfies Partial<Effects>
