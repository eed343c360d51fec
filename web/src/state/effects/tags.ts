/*
 * Adds, removes and renames tags on one, several or all recordings, and sets the requests and
 * questions that go with it. Renaming, deleting and the actions on many recordings turn reserved
 * tags away here, while ADD_TAG and REMOVE_TAG leave the tag to the helpers. A deletion is only
 * asked for: REQUEST_DELETE_TAG sets a confirmation and leaves the tags as they are.
 */
import { isReservedTag } from '#shared/tags.ts'
import {
  addTagToTags,
  carriesTag,
  removeTagFromTags,
  renameTagInTags,
  resolveTagName,
} from '../../data/userTags.ts'
import { type Effects, type LibraryState, updateEvery, updateMany, updateRecording } from '../libraryState.ts'
import { withChanges } from '../withChanges.ts'

/**
 * False for a blank tag as well as for a reserved one.
 */
const isOwnTag = (tag: string) => Boolean(tag.trim()) && !isReservedTag(tag.trim())

/** The tag that the list is filtered by keeps its name with the recordings. */
export const followTagFilter = (state: LibraryState, tag: string, renamed: string | null) =>
  state.tagFilter !== null && carriesTag([state.tagFilter], tag)
    ? withChanges(state, { tagFilter: renamed })
    : state

export const tags = {
  ADD_TAG(state, { id, tag }) {
    // Looked up in the whole library, so that ' demo ' becomes 'Demo' if that form is already in
    // use.
    const name = resolveTagName(state.recordings, tag)
    return updateRecording(state, id, (recording) => ({ tags: addTagToTags(recording.tags, name) }))
  },
  REMOVE_TAG: (state, { id, tag }) =>
    updateRecording(state, id, (recording) => ({ tags: removeTagFromTags(recording.tags, tag) })),

  RENAME_TAG(state, { from, to }) {
    const name = to.trim()
    // Checked at both ends: a user's tag can't become a reserved one, nor a reserved one a user's.
    if (!isOwnTag(name) || isReservedTag(from)) return state
    const key = from.toLowerCase()
    // The filter is changed on the state that updateEvery returns, so that both changes end up in
    // one result.
    return followTagFilter(
      updateEvery(state, (recording) => ({ tags: renameTagInTags(recording.tags, key, name) })),
      from,
      name,
    )
  },

  REQUEST_DELETE_TAG(state, { tag, label }) {
    if (isReservedTag(tag)) return state
    // Archived recordings don't count in the question, although confirming takes the tag off them
    // too.
    const songs = state.recordings.filter(
      (recording) => !recording.trashed && carriesTag(recording.tags, tag),
    )
    return withChanges(state, {
      confirmation: { kind: 'delete_tag', tag, label, songCount: songs.length },
    })
  },

  BULK_ADD_TAG(state, { ids, tag }) {
    if (!isOwnTag(tag)) return state
    const name = resolveTagName(state.recordings, tag)
    const tagged = updateMany(state, ids, (recording) => ({ tags: addTagToTags(recording.tags, name) }))
    // The choice is emptied even if no recording could take the tag; only a blank or reserved tag
    // leaves it standing.
    return withChanges(tagged, { selectedIds: [] })
  },
  BULK_REMOVE_TAG(state, { ids, tag }) {
    if (!isOwnTag(tag)) return state
    const bare = updateMany(state, ids, (recording) => ({ tags: removeTagFromTags(recording.tags, tag) }))
    return withChanges(bare, { selectedIds: [] })
  },

  REQUEST_TAG: (state, { kind, ids, anchor }) =>
    ids.length ? withChanges(state, { tagRequest: { kind, ids, anchor } }) : state,
  CANCEL_TAG_REQUEST: (state) => withChanges(state, { tagRequest: null }),
} satisfies Partial<Effects>
