/*
 * Finds the next state by looking up one function per action type in a table merged from the
 * effect modules. The rules live in those modules; this code only picks the function and supplies
 * the fallback.
 */
import { archive } from './effects/archive.ts'
import { clipSelection } from './effects/clipSelection.ts'
import { filters } from './effects/filters.ts'
import { labels } from './effects/labels.ts'
import { loading } from './effects/loading.ts'
import { panels } from './effects/panels.ts'
import { playback } from './effects/playback.ts'
import { processing } from './effects/processing.ts'
import { selection } from './effects/selection.ts'
import { songGroups } from './effects/songGroups.ts'
import { tags } from './effects/tags.ts'
import { titles } from './effects/titles.ts'
import { words } from './effects/words.ts'
import type { ActionOf, ActionType, Effects, LibraryState } from './libraryState.ts'

/**
 * If two modules defined the same action type, the later spread would win without a warning.
 */
const EFFECTS: Effects = {
  ...loading,
  ...filters,
  ...songGroups,
  ...selection,
  ...panels,
  ...titles,
  ...clipSelection,
  ...labels,
  ...tags,
  ...archive,
  ...words,
  ...processing,
  ...playback,
}

/** The next state. Nothing is asked of the server here; whoever dispatches an action sends its request. */
export function libraryReducer<T extends ActionType>(state: LibraryState, action: ActionOf<T>): LibraryState {
  const type: T = action.type
  const effect: Effects[T] | undefined = EFFECTS[type]
  // An unknown type, or an effect that answers with nothing, gives back the same object, so
  // readers aren't redrawn.
  return effect?.(state, action) ?? state
}
