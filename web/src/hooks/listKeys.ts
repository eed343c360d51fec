import type { LibraryAction, LibraryState } from '../state/libraryState.ts'
import type { ShownListSnapshot } from '../state/shownList.ts'

export type ListKey = Pick<
  KeyboardEvent,
  | 'key'
  | 'code'
  | 'metaKey'
  | 'ctrlKey'
  | 'shiftKey'
  | 'altKey'
  | 'target'
  | 'defaultPrevented'
  | 'preventDefault'
>

const TYPING_TAGS = new Set(['INPUT', 'TEXTAREA', 'SELECT'])

const elementOf = (target: EventTarget | null) =>
  target && 'tagName' in target && typeof target.tagName === 'string' ? (target as HTMLElement) : null

export function isTypingTarget(target: EventTarget | null) {
  const element = elementOf(target)
  if (!element) return false
  return (
    TYPING_TAGS.has(element.tagName) ||
    element.isContentEditable ||
    element.closest('[contenteditable="true"]') !== null
  )
}

/** Return presses a button that has the focus. A row of the list is a button too, but there it means the recording. */
function isPressedByReturn(target: EventTarget | null) {
  const button = elementOf(target)?.closest('button, a[href]')
  return Boolean(button && !button.closest('[data-id]'))
}

/** What Delete archives; what lies in the Archive is archived already. */
export function deleteKeyIds({
  selectedIds,
  openId,
  trash,
}: Pick<LibraryState, 'selectedIds'> & Pick<ShownListSnapshot, 'openId' | 'trash'>) {
  if (trash) return []
  if (selectedIds.length) return [...selectedIds]
  return openId === null ? [] : [openId]
}

/** What Escape leaves, the innermost first. */
function escapeAction({ confirmation, titleEditingId, selectedIds }: LibraryState): LibraryAction | null {
  if (confirmation) return { type: 'CANCEL_CONFIRM' }
  if (titleEditingId !== null) return { type: 'END_TITLE_EDIT' }
  return selectedIds.length ? { type: 'CLEAR_SELECTION' } : null
}

const isCommand = ({ metaKey, ctrlKey }: ListKey) => metaKey || ctrlKey
const letterOf = ({ key }: ListKey) => key.toLowerCase()

/** The keys that mean the rows on screen. */
function rowAction(event: ListKey, state: LibraryState, shown: ShownListSnapshot): LibraryAction | null {
  const openId = state.activeRecordingId ?? shown.openId
  switch (event.key) {
    case 'ArrowUp':
    case 'ArrowDown':
      return {
        type: 'SELECT_RELATIVE',
        visibleIds: [...shown.ids],
        direction: event.key === 'ArrowUp' ? -1 : 1,
        ...(shown.openId !== null && { fromId: shown.openId }),
      }
    case 'Enter':
      return openId === null || isPressedByReturn(event.target)
        ? null
        : { type: 'START_TITLE_EDIT', id: openId }
    case 'Delete':
    case 'Backspace': {
      const trash = shown.trash || state.sidebarFilter === 'trash'
      const ids = deleteKeyIds({ selectedIds: state.selectedIds, openId, trash })
      return ids.length ? { type: 'REQUEST_TRASH', ids } : null
    }
    default:
      return isCommand(event) && letterOf(event) === 'a'
        ? { type: 'SELECT_ALL_VISIBLE', ids: [...shown.ids] }
        : null
  }
}

/** Command-B begins a selection; one that is there is left to the menu of its rows. */
function beginSelection({ selectedIds, activeRecordingId }: LibraryState, shown: ShownListSnapshot | null) {
  if (selectedIds.length) return null
  if (activeRecordingId !== null) return { type: 'TOGGLE_CHECKBOX', id: activeRecordingId } as const
  return shown?.ids.length ? ({ type: 'SELECT_ALL_VISIBLE', ids: [...shown.ids] } as const) : null
}

function playAction({ activeRecordingId, playback }: LibraryState, shown: ShownListSnapshot | null) {
  const id = activeRecordingId ?? shown?.openId ?? playback.recordingId
  return id === null ? null : ({ type: 'PLAY_TOGGLE', id } as const)
}

/** The library's keys work wherever the focus is in the window, on exactly the rows the notebook shows. */
export function libraryKeyDown(
  event: ListKey,
  state: LibraryState,
  shown: ShownListSnapshot | null,
  dispatch: (action: LibraryAction) => void,
  undo: () => unknown,
) {
  // What has the focus comes first: an open menu moves by the arrows, a row is chosen by Command-Return.
  if (event.defaultPrevented) return
  const isEscape = event.key === 'Escape'
  // While a question is on screen, every other key is for its buttons.
  if (!isEscape && (state.confirmation || isTypingTarget(event.target))) return

  const command = isCommand(event) ? letterOf(event) : null
  if (command === 'z' && !event.shiftKey && !event.altKey) {
    event.preventDefault()
    undo()
    return
  }

  const isSpace = event.key === ' ' || event.code === 'Space'
  let action: LibraryAction | null
  if (isEscape) action = escapeAction(state)
  else if (isSpace) action = playAction(state, shown)
  else if (command === 'b') action = beginSelection(state, shown)
  else action = shown && rowAction(event, state, shown)

  // These two stay the library's even with nothing to do: Space would scroll the page.
  if (action || isSpace || command === 'b') event.preventDefault()
  if (action) dispatch(action)
}
