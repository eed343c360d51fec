/*
 * Works out which request, if any, an action needs, without sending it: the caller gets an object
 * whose `send` does that. Label changes go through a table that turns an action into patches, to
 * which the tags known so far are added; confirmations, archiving, titles and song groups have
 * their own calls. It all reads the state from before the action, because new tag lists are
 * computed from the old ones and a confirmation's subject is found in the open question.
 */
import { isReservedTag } from '#shared/tags.ts'
import {
  type LabelPatch,
  saveRecordingLabels,
  saveRecordingTitle,
  withdrawRecordingTitle,
} from '../data/api/edits.ts'
import { confirmSongGroup, dismissSongGroup, renameSongGroup } from '../data/api/groups.ts'
import { saveRecordingStates, trashTakeFile } from '../data/api/library.ts'
import { applyTriageTags } from '../data/triage.ts'
import {
  addTagToTags,
  carriesTag,
  removeTagFromTags,
  renameTagInTags,
  resolveTagName,
  withoutTag,
} from '../data/userTags.ts'
import type { ActionOf, ActionType, LibraryAction, LibraryState } from './libraryState.ts'

type TagChange = (tags: readonly string[]) => readonly string[]

/**
 * A patch names all tags that a recording is to have. What is no longer listed gets none: its tags aren't known here, and
 * would be lost.
 */
function retagged({ recordings }: LibraryState, ids: readonly string[], change: TagChange): LabelPatch[] {
  const tagsOf = new Map(recordings.map(({ id, tags }) => [id, tags]))
  // An empty array makes `flatMap` leave the id out. A recording without tags still gets its
  // patch, since an empty list of tags is truthy.
  return ids.flatMap((id) => {
    const tags = tagsOf.get(id)
    return tags ? { id, tags: change(tags) } : []
  })
}

/** Archived recordings carry their tags too. */
const retaggedAll = ({ recordings }: LibraryState, tag: string, change: TagChange): LabelPatch[] =>
  recordings.filter(({ tags }) => carriesTag(tags, tag)).map(({ id, tags }) => ({ id, tags: change(tags) }))

/**
 * The spelling is settled once, against the whole library, before any recording is changed, so all
 * ids get the same one: ` dEMO` becomes Demo when a recording already has Demo.
 */
function withNewTag(state: LibraryState, ids: readonly string[], tag: string) {
  const name = resolveTagName(state.recordings, tag)
  return retagged(state, ids, (tags) => addTagToTags(tags, name))
}

type Patches<T extends ActionType> = (state: LibraryState, action: ActionOf<T>) => LabelPatch[]

/**
 * A type without an entry stores no labels. Entries that name no tags don't look the recording up,
 * since such a patch can't overwrite tags.
 */
const PATCHES: { [T in ActionType]?: Patches<T> } = {
  SET_CATEGORY: (_state, { id, category }) => [{ id, category }],
  MARK_REVIEWED: (_state, { id, reviewed }) => [{ id, reviewed }],
  SET_RATING: (_state, { id, rating }) => [{ id, rating }],
  SET_NOTE: (_state, { id, note }) => [{ id, note }],
  SET_TRIM: (_state, { id, trimStartSeconds, trimEndSeconds }) => [{ id, trimStartSeconds, trimEndSeconds }],
  // An empty tag list passes the check and is sent, which clears the tags. `reviewed` is compared
  // with undefined because a plain truth check would drop false.
  SET_LABELS: (_state, { items }) =>
    items.map(({ id, tags, reviewed }) => ({
      id,
      ...(tags && { tags }),
      ...(reviewed !== undefined && { reviewed }),
    })),
  BULK_SET_CATEGORY: ({ selectedIds }, { category }) => selectedIds.map((id) => ({ id, category })),
  BULK_MARK_REVIEWED: ({ selectedIds }, { reviewed }) => selectedIds.map((id) => ({ id, reviewed })),

  SET_TRIAGE: (state, { id, triage }) => retagged(state, [id], (tags) => applyTriageTags(tags, triage)),
  // Keepers and hold also mark a recording as reviewed. Backlog leaves `reviewed` out of the
  // patch, so the stored value stays.
  BULK_SET_TRIAGE: (state, { triage }) =>
    retagged(state, state.selectedIds, (tags) => applyTriageTags(tags, triage)).map((patch) =>
      triage === 'backlog' ? patch : { ...patch, reviewed: true },
    ),

  ADD_TAG: (state, { id, tag }) => withNewTag(state, [id], tag),
  BULK_ADD_TAG: (state, { ids, tag }) => withNewTag(state, ids, tag),
  REMOVE_TAG: (state, { id, tag }) => retagged(state, [id], (tags) => removeTagFromTags(tags, tag)),
  // Mined goes from one recording at a time, though `removeTagFromTags` would take it off them all.
  BULK_REMOVE_TAG: (state, { ids, tag }) =>
    isReservedTag(tag.trim()) ? [] : retagged(state, ids, (tags) => removeTagFromTags(tags, tag)),
  RENAME_TAG(state, { from, to }) {
    const name = to.trim()
    // A blank name or a reserved tag on either side changes nothing, so renaming demo to Maybe
    // yields no patches.
    if (!name || isReservedTag(from) || isReservedTag(name)) return []
    return retaggedAll(state, from, (tags) => renameTagInTags(tags, from.toLowerCase(), name))
  },
}

/** The new labels to store for an action, from the state before it; null when it changes none. */
export function labelPatchesFor<T extends ActionType>(state: LibraryState, action: ActionOf<T>) {
  // Naming the type as T ties the table entry to this very action, so the compiler accepts the
  // call below.
  const type: T = action.type
  const patches: Patches<T> | undefined = PATCHES[type]
  return patches?.(state, action) ?? null
}

/**
 * Sends the tags from before the edit along with the new ones: deleting DEMO from A gives `tags`
 * Mined with `knownTags` Demo and Mined. The state must therefore be the one before the action.
 * The items are built now, not in `send`, so a request that waits keeps the tags it was made from.
 */
function labelsRequest({ recordings }: LibraryState, patches: readonly LabelPatch[]): EditRequest {
  const tagsOf = new Map(recordings.map(({ id, tags }) => [id, tags]))
  const items = patches.map((patch) => {
    // Patches without tags, such as a rating, get no `knownTags`.
    const knownTags = patch.tags && tagsOf.get(patch.id)
    return knownTags ? { ...patch, knownTags } : patch
  })
  return { send: () => saveRecordingLabels(items) }
}

/** What the server must hear of an action. What it answers is shown by `apply`, where that says anything new. */
export type EditRequest = Readonly<{
  /**
   * Nothing leaves before this is called, so the caller decides when and in which order requests
   * go.
   */
  send: (apply: (action: LibraryAction) => void) => Promise<unknown>
  /** No later edit waits for it. */
  aside?: true
}>

/**
 * There is no default case: under strict null checks, a new kind of question without a case here
 * fails to compile.
 */
function confirmationRequest(state: LibraryState): EditRequest | null {
  const question = state.confirmation
  switch (question?.kind) {
    case 'trash_one':
      return { send: () => saveRecordingStates([question.id], 'trashed') }
    case 'trash_many':
      return { send: () => saveRecordingStates(question.ids, 'trashed') }
    case 'delete_permanent':
      return { send: () => saveRecordingStates(question.ids, 'deleted') }
    case 'delete_tag': {
      // Worked out from the current recordings, not from the song count in the question, so a tag
      // that nobody carries any more yields an empty list, and the tests expect the server to hear
      // nothing.
      const patches = retaggedAll(state, question.tag, (tags) => withoutTag(tags, question.tag))
      return labelsRequest(state, patches)
    }
    case 'trash_file':
      // The Mac may first ask the user whether it may.
      return { send: () => trashTakeFile(question.id), aside: true }
    // CONFIRM without an open question asks for nothing.
    case undefined:
      return null
  }
}

/** Asked with the state before the action. */
export function requestFor(state: LibraryState, action: LibraryAction): EditRequest | null {
  switch (action.type) {
    case 'CONFIRM':
      return confirmationRequest(state)
    case 'ARCHIVE':
      return { send: () => saveRecordingStates(action.ids, 'trashed') }
    case 'RESTORE':
      return { send: () => saveRecordingStates(action.ids, 'active') }
    case 'RENAME':
      return { send: () => saveRecordingTitle(action.id, action.title, action.takesBack) }
    case 'WITHDRAW_TITLE':
      return { send: () => withdrawRecordingTitle(action.id, action.title) }
    case 'CONFIRM_SONG_GROUP':
      return {
        // The group shown afterwards is the one the server answers with. If the call fails,
        // `apply` isn't reached and the promise rejects.
        send: async (apply) => apply({ type: 'UPSERT_SONG_GROUP', group: await confirmSongGroup(action.id) }),
      }
    case 'RENAME_SONG_GROUP':
      return { send: () => renameSongGroup(action.id, action.name) }
    case 'REMOVE_SONG_GROUP':
      return { send: () => dismissSongGroup(action.id) }
    // Whatever else has no label patches, such as a filter or a question being asked, ends here as
    // null, and so does an empty list.
    default: {
      const patches = labelPatchesFor(state, action)
      return patches?.length ? labelsRequest(state, patches) : null
    }
  }
}
