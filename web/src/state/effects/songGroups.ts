/*
 * Keeps the list of song groups in the library state. Handlers that can make a group disappear go
 * through withGroups, which checks the filter against the new list; the others keep every id and
 * so leave the filter alone.
 */
import type { SongGroup } from '#shared/songGroup.ts'
import type { Effects, LibraryState } from '../libraryState.ts'
import { withChanges } from '../withChanges.ts'

/** Nothing is filtered by a group that is no longer there. */
const withGroups = (state: LibraryState, songGroups: readonly SongGroup[]) =>
  withChanges(state, {
    songGroups,
    groupFilter: songGroups.some(({ id }) => id === state.groupFilter) ? state.groupFilter : null,
  })

/**
 * Groups with another id are passed on as the same objects, and an unknown id changes none of
 * them.
 */
const changeGroup = (state: LibraryState, groupId: string, changes: Partial<SongGroup>) =>
  withChanges(state, {
    songGroups: state.songGroups.map((group) => (group.id === groupId ? withChanges(group, changes) : group)),
  })

export const songGroups = {
  SET_SONG_GROUPS: (state, { groups }) => withGroups(state, groups),
  // A known group is changed where it stands and keeps its place; a new one goes to the end.
  UPSERT_SONG_GROUP: (state, { group }) =>
    state.songGroups.some(({ id }) => id === group.id)
      ? changeGroup(state, group.id, group)
      : withChanges(state, { songGroups: [...state.songGroups, group] }),
  CONFIRM_SONG_GROUP: (state, { id }) => changeGroup(state, id, { status: 'confirmed' }),
  REMOVE_SONG_GROUP: (state, { id }) =>
    withGroups(
      state,
      state.songGroups.filter((group) => group.id !== id),
    ),
  RENAME_SONG_GROUP: (state, { id, name }) => changeGroup(state, id, { name }),
} satisfies Partial<Effects>
