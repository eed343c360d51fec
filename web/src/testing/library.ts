import type { UiRecording } from '../data/types.ts'
import { libraryReducer } from '../state/libraryReducer.ts'
import { createInitialState, type LibraryAction, type LibraryState } from '../state/libraryState.ts'

/** A loaded library with these recordings. */
export const library = (
  recordings: readonly UiRecording[],
  known: Partial<LibraryState> = {},
): LibraryState => ({ ...createInitialState(), loadStatus: 'ready', recordings, ...known })

const newFields = <T extends object>(before: T, after: T): Partial<T> =>
  Object.fromEntries(
    Object.entries(after).filter(([key, value]) => before[key as keyof T] !== value),
  ) as Partial<T>

/**
 * All that an action changes: the state's new fields, and for each recording that was replaced its own new fields.
 * Whatever isn't named is the very same object as before; null means the whole state is.
 */
export function changedBy(state: LibraryState, action: LibraryAction) {
  const next = libraryReducer(state, action)
  if (next === state) return null
  const { recordings, ...fields } = newFields(state, next)
  if (!recordings) return fields
  const before = new Map(state.recordings.map((recording) => [recording.id, recording]))
  const replaced = recordings.flatMap((recording) => {
    const known = before.get(recording.id)
    return known === recording ? [] : [[recording.id, known ? newFields(known, recording) : recording]]
  })
  return { ...fields, ...Object.fromEntries(replaced) }
}
