import type { Effects, SnippetSelection } from '../libraryState.ts'
import { withChanges } from '../withChanges.ts'

const range = ({ id, startSeconds, endSeconds }: SnippetSelection) => ({ id, startSeconds, endSeconds })

export const clipSelection = {
  BEGIN_SNIPPET_SELECT: (state, clip) => withChanges(state, { snippetSelection: range(clip) }),
  /** A late word from a recording the user has left must not move the range on the one now being clipped. */
  SET_SNIPPET_RANGE: (state, clip) =>
    state.snippetSelection?.id === clip.id ? withChanges(state, { snippetSelection: range(clip) }) : state,
  END_SNIPPET_SELECT: (state) => withChanges(state, { snippetSelection: null }),
} satisfies Partial<Effects>
