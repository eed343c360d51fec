/*
 * Archives, restores and removes recordings, asking first where an action calls for it. A REQUEST
 * action stores a question in confirmation, CONFIRM hands it to carryOut, and CANCEL_CONFIRM drops
 * it. Archiving flags a recording as trashed and leaves it in recordings, while removing takes it
 * out and notes its id in removedIds. Both ask activeAfterRemovingIn, with the state from before
 * the change, what should be open next.
 */
import { isTakeId } from '#shared/sourceIds.ts'
import { withoutTag } from '../../data/userTags.ts'
import { getVisibleRecordings } from '../librarySelectors.ts'
import { type Effects, type LibraryState, updateEvery, updateMany } from '../libraryState.ts'
import { withChanges } from '../withChanges.ts'
import { stopped } from './playback.ts'
import { openRowId } from './selection.ts'
import { followTagFilter } from './tags.ts'

/** Which recording is open once these have left the list; asked while they are still in it. */
export function activeAfterRemovingIn(state: LibraryState, removedIds: readonly string[]) {
  const removed = new Set(removedIds)
  const stays = (id: string) => !removed.has(id)
  const open = state.activeRecordingId
  // Nothing open, or something that stays, needs no successor.
  if (open === null || stays(open)) return open

  const rows = getVisibleRecordings(state).map(({ id }) => id)
  // The open recording may be shown by another one's row, so that row is looked up first, and its
  // own id is the fallback.
  const at = rows.indexOf(openRowId(state, rows) ?? open)
  // Without a row in sight there are no neighbours to choose from, so the panel closes.
  if (at < 0) return null
  // An open take stands in its original's row, which may stay.
  return rows.slice(at).find(stays) ?? rows.slice(0, at).findLast(stays) ?? null
}

export function archiveRecordings(state: LibraryState, ids: readonly string[]) {
  // An empty list leaves only undefined and others empty, so the selection stays as it was. One id
  // is unticked by itself; two or more clear the whole selection.
  const [only, ...others] = ids
  const { playback } = state
  // A paused recording stays loaded at its position, as there is nothing to silence.
  const isPlaying = playback.playing && ids.some((id) => id === playback.recordingId)
  return withChanges(
    updateMany(state, ids, () => ({ trashed: true })),
    {
      confirmation: null,
      selectedIds: others.length ? [] : state.selectedIds.filter((id) => id !== only),
      activeRecordingId: activeAfterRemovingIn(state, ids),
      // Another track is open now, whose button wouldn't stop it.
      playback: isPlaying ? { ...playback, playing: false } : playback,
    },
  )
}

/** Takes rows out of the list, and keeps them out while the server still lists them. */
function removeRecordings(state: LibraryState, ids: readonly string[]) {
  // The set admits null so that playback.recordingId can be looked up directly; with nothing
  // loaded, the lookup is false.
  const removed = new Set<string | null>(ids)
  return withChanges(state, {
    recordings: state.recordings.filter(({ id }) => !removed.has(id)),
    removedIds: [...new Set([...state.removedIds, ...ids])],
    selectedIds: state.selectedIds.filter((id) => !removed.has(id)),
    activeRecordingId: activeAfterRemovingIn(state, ids),
    playback: removed.has(state.playback.recordingId) ? stopped(state.playback) : state.playback,
  })
}

/** The take's panel gives way to its original's, in sight or not. */
function removeTake(state: LibraryState, takeId: string) {
  // With no family or no original in the list, the take is removed like any other row.
  const familyId = state.recordings.find(({ id }) => id === takeId)?.takeOf?.familyId
  const original = state.recordings.find(({ id }) => id === familyId)
  // removeRecordings picks a neighbour by the visible rows, which gives null when a filter hides
  // the original, so the choice is overridden below for a take that was open.
  const rest = removeRecordings(state, [takeId])
  return original && state.activeRecordingId === takeId
    ? withChanges(rest, { activeRecordingId: original.id })
    : rest
}

const deleteTag = (state: LibraryState, tag: string) =>
  followTagFilter(
    updateEvery(state, (recording) => ({ tags: withoutTag(recording.tags, tag) })),
    tag,
    null,
  )

/**
 * Runs while the question is still in the state; CONFIRM clears it afterwards, whichever branch
 * was taken.
 */
function carryOut(state: LibraryState, question: NonNullable<LibraryState['confirmation']>) {
  switch (question.kind) {
    case 'trash_one':
      return archiveRecordings(state, [question.id])
    case 'trash_many':
      return archiveRecordings(state, question.ids)
    case 'delete_tag':
      return deleteTag(state, question.tag)
    case 'trash_file':
      return removeTake(state, question.id)
    case 'delete_permanent':
      // removeRecordings unticks just the removed ids; here the rest of the selection goes too.
      return withChanges(removeRecordings(state, question.ids), { selectedIds: [] })
  }
}

export const archive = {
  // One id gets a question with the recording's title, any other number gets the one for many. An
  // id that isn't listed raises no question.
  REQUEST_TRASH(state, { ids, anchor }) {
    const [id] = ids
    if (id === undefined || ids.length > 1) {
      return withChanges(state, { confirmation: { kind: 'trash_many', ids, anchor } })
    }
    const recording = state.recordings.find((listed) => listed.id === id)
    if (!recording) return state
    return withChanges(state, {
      confirmation: { kind: 'trash_one', id, title: recording.title, anchor },
    })
  },
  ARCHIVE: (state, { ids }) => archiveRecordings(state, ids),
  // Restored recordings are unticked along with the rest of the selection, and what is open stays
  // open.
  RESTORE: (state, { ids }) =>
    withChanges(
      updateMany(state, ids, () => ({ trashed: false })),
      { selectedIds: [] },
    ),

  /** Only the app's own takes ever go to the Trash, never a recording of Voice Memos. */
  REQUEST_TRASH_FILE(state, { id }) {
    const take = isTakeId(id) && state.recordings.find((listed) => listed.id === id)
    return take ? withChanges(state, { confirmation: { kind: 'trash_file', id, title: take.title } }) : state
  },
  REQUEST_DELETE_PERMANENT: (state, { ids, anchor }) =>
    withChanges(state, { confirmation: { kind: 'delete_permanent', ids, anchor } }),

  // Without a pending question the same state comes back, so a second CONFIRM does nothing.
  CONFIRM: (state) =>
    state.confirmation ? withChanges(carryOut(state, state.confirmation), { confirmation: null }) : state,
  CANCEL_CONFIRM: (state) => withChanges(state, { confirmation: null }),
} satisfies Partial<Effects>
