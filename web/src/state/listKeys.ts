import { wasClicked } from '../lib/clickedButtons.ts'
import type { LibraryAction, LibraryState } from './libraryState.ts'
import type { LibraryContextValue } from './libraryStore.ts'
import { listedOf, type ShownListSnapshot } from './shownList.ts'
import { archive, type CommandLibrary, rename } from './trackCommands.ts'

export type ListKey = Pick<
  KeyboardEvent,
  | 'key'
  | 'code'
  | 'metaKey'
  | 'ctrlKey'
  | 'shiftKey'
  | 'altKey'
  | 'repeat'
  | 'target'
  | 'defaultPrevented'
  | 'preventDefault'
>

const COMMAND_KEYS = new Set([...archive.keys, ...rename.keys])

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

/**
 * Return presses a button that the user went to. One that was clicked has the focus too, but would do to the next track
 * what it did to the last. On a row of the list Return means the recording.
 */
function isPressedByReturn(target: EventTarget | null) {
  const button = elementOf(target)?.closest('button, a[href]')
  if (!button || button.closest('[data-id]')) return false
  return !wasClicked(button) || button.closest('dialog, [role="dialog"], [role="menu"]') !== null
}

/** What Delete archives; what lies in the Archive is archived already. */
export function deleteKeyIds({
  selectedIds,
  ids,
  openId,
  trash,
}: Pick<LibraryState, 'selectedIds'> & ShownListSnapshot) {
  if (trash) return []
  const selected = listedOf(selectedIds, ids)
  if (selected.length) return selected
  return openId === null ? [] : [openId]
}

/** The track in the panel. While something is recorded that's not always the chosen one. */
const openIdOf = ({ activeRecordingId }: LibraryState, shown: ShownListSnapshot | null) =>
  shown ? shown.openId : activeRecordingId

/** What a key does; null for one that does nothing now. */
type Deed = (() => void) | null

/** What Escape leaves, the innermost first. */
function escapeAction(state: LibraryState, openId: string | null): LibraryAction | null {
  const { confirmation, titleEditingId, snippetSelection, selectedIds } = state
  if (confirmation) return { type: 'CANCEL_CONFIRM' }
  if (titleEditingId !== null) return { type: 'END_TITLE_EDIT' }
  if (snippetSelection && snippetSelection.id === openId) return { type: 'END_SNIPPET_SELECT' }
  return selectedIds.length ? { type: 'CLEAR_SELECTION' } : null
}

const isCommand = ({ metaKey, ctrlKey }: ListKey) => metaKey || ctrlKey
const letterOf = ({ key }: ListKey) => key.toLowerCase()
const isSpace = ({ key, code }: ListKey) => key === ' ' || code === 'Space'
/** A menu gives the focus back to its button. Whoever had clicked that means the track again, not the menu. */
export function isPastMenu(event: ListKey) {
  const button = elementOf(event.target)?.closest('[aria-haspopup="menu"]')
  return Boolean(button && wasClicked(button)) && (isSpace(event) || event.key === 'Enter')
}

const isUndo = (event: ListKey) =>
  isCommand(event) && letterOf(event) === 'z' && !event.shiftKey && !event.altKey

/** The keys that move among the rows on screen. */
function moveAction(event: ListKey, { ids, openId }: ShownListSnapshot): LibraryAction | null {
  if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
    return {
      type: 'SELECT_RELATIVE',
      visibleIds: [...ids],
      direction: event.key === 'ArrowUp' ? -1 : 1,
      ...(openId !== null && { fromId: openId }),
    }
  }
  return isCommand(event) && letterOf(event) === 'a' ? { type: 'SELECT_ALL_VISIBLE', ids: [...ids] } : null
}

/** The keys of the commands. */
function commandDeed(event: ListKey, library: CommandLibrary, shown: ShownListSnapshot): Deed {
  const { selectedIds, sidebarFilter } = library.state
  const { openId } = shown
  if (archive.keys.includes(event.key)) {
    const trash = shown.trash || sidebarFilter === 'trash'
    const ids = deleteKeyIds({ ...shown, selectedIds, trash })
    return ids.length ? () => archive.run(library, ids) : null
  }
  const renames = rename.keys.includes(event.key) && openId !== null && !isPressedByReturn(event.target)
  return renames ? () => rename.run(library, [openId]) : null
}

/** Command-B begins a selection; one that is there is left to the menu of its rows. */
function beginSelection({ selectedIds, activeRecordingId }: LibraryState, shown: ShownListSnapshot | null) {
  if (selectedIds.length) return null
  if (activeRecordingId !== null) return { type: 'TOGGLE_CHECKBOX', id: activeRecordingId } as const
  return shown?.ids.length ? ({ type: 'SELECT_ALL_VISIBLE', ids: [...shown.ids] } as const) : null
}

function playAction(state: LibraryState, shown: ShownListSnapshot | null) {
  // What plays on can be paused. Anything that began to play would take the place of the blank track.
  if (shown?.isBlank && !state.playback.playing) return null
  const id = openIdOf(state, shown) ?? state.playback.recordingId
  return id === null ? null : ({ type: 'PLAY_TOGGLE', id } as const)
}

/**
 * The library's keys work wherever the focus is in the window, on exactly the rows the notebook shows. `spaceDoes` is for
 * whoever needs Space for something else than playing just now.
 */
export function libraryKeyDown(
  event: ListKey,
  library: CommandLibrary & Pick<LibraryContextValue, 'undo'>,
  shown: ShownListSnapshot | null,
  spaceDoes: Deed = null,
) {
  const { state, dispatch, undo } = library
  // What has the focus comes first: a row is chosen by Command-Return, and an open menu has all keys, used or not.
  if (event.defaultPrevented || elementOf(event.target)?.closest('[role="menu"]')) return
  const isEscape = event.key === 'Escape'
  // While a question is on screen, every other key is for its buttons.
  if (!isEscape && (state.confirmation || isTypingTarget(event.target))) return

  // A key that is held down moves on and on, but what it does to a track it does once.
  if (event.repeat && (isSpace(event) || COMMAND_KEYS.has(event.key))) {
    event.preventDefault()
    return
  }

  const does = (action: LibraryAction | null): Deed => action && (() => dispatch(action))
  const command = isCommand(event) ? letterOf(event) : null
  let deed: Deed
  if (isEscape) deed = does(escapeAction(state, openIdOf(state, shown)))
  else if (isUndo(event)) deed = undo
  else if (isSpace(event)) deed = spaceDoes ?? does(playAction(state, shown))
  else if (command === 'b') deed = does(beginSelection(state, shown))
  else deed = shown && (does(moveAction(event, shown)) ?? commandDeed(event, library, shown))

  // These two stay the library's even with nothing to do: Space would scroll the page.
  if (deed || isSpace(event) || command === 'b') event.preventDefault()
  deed?.()
}

/** Space stays with a control that has the focus and uses it. */
export const isFreeSpace = (event: ListKey) =>
  isSpace(event) &&
  !isTypingTarget(event.target) &&
  !elementOf(event.target)?.closest('button, summary, [role="menu"]')

/** Settings has no list, and buttons of its own. There the library's keys only play, and take back. */
export const settingsKeyDown: typeof libraryKeyDown = (event, library, _shown, spaceDoes) => {
  if (isFreeSpace(event) || isUndo(event)) libraryKeyDown(event, library, null, spaceDoes)
}
