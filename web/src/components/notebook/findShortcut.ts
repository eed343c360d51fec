type FindKey = Pick<KeyboardEvent, 'key' | 'metaKey' | 'ctrlKey' | 'shiftKey' | 'altKey'>

export const isFindShortcut = ({ key, metaKey, ctrlKey, shiftKey, altKey }: FindKey) =>
  (metaKey || ctrlKey) && !shiftKey && !altKey && key.toLowerCase() === 'f'

/** In quiet mode the search box is folded away and has to come back first. */
export function findShortcutAction(event: FindKey, quiet: boolean) {
  if (!isFindShortcut(event)) return 'none'
  return quiet ? 'unfold-then-focus' : 'focus'
}

export function focusSearchBox(box: HTMLInputElement | null) {
  box?.focus()
  box?.select()
  return box !== null
}
