import { isMac } from '../src/runtime/hostPlatform.ts'
import type { EditCommand, ShellWindow } from './host/shellHost.ts'

/**
 * Without an Edit menu nobody answers these keys. macOS would fill such a menu with writing tools, dictation and emoji.
 */
const EDITING_KEYS: readonly { key: string; shift?: true; option?: true; command: EditCommand }[] = [
  { key: 'x', command: 'cut' },
  { key: 'c', command: 'copy' },
  { key: 'v', command: 'paste' },
  { key: 'v', shift: true, option: true, command: 'pasteAndMatchStyle' },
  { key: 'a', command: 'selectAll' },
  { key: 'z', command: 'undo' },
  { key: 'z', shift: true, command: 'redo' },
]

/** Whether somebody types. When nobody does, the page uses ⌘A and ⌘Z for the list. */
const FOCUS_IS_TYPING = `(() => {
  const focused = document.activeElement
  return focused !== null &&
    (focused.matches('input, textarea') || focused.isContentEditable || focused.closest('[contenteditable="true"]') !== null)
})()`

async function editWhereTyping(window: ShellWindow, command: EditCommand) {
  const isTyping = await window.run(FOCUS_IS_TYPING).catch(() => false)
  if (isTyping === true && !window.isGone) window.edit(command)
}

/** The page gets these keys too. */
export function installEditingKeys(window: ShellWindow) {
  if (!isMac()) return
  for (const { key, shift = false, option = false, command } of EDITING_KEYS) {
    window.onKey({ key, command: true, control: false, shift, option, withheld: false }, () => {
      // Text can be selected anywhere.
      if (command === 'copy') window.edit(command)
      else editWhereTyping(window, command)
    })
  }
}
