import type { CharStyle } from '#shared/textMarks.ts'

/**
 * What the fields for words with styles have in common. The browser edits them; what it made of that is read from how the
 * text looks, so that it doesn't matter which elements it used.
 */

const STYLE_KEYS = new Map([
  ['b', 'bold'],
  ['i', 'italic'],
  ['u', 'underline'],
])

type PressedKey = Pick<
  KeyboardEvent,
  'key' | 'metaKey' | 'ctrlKey' | 'altKey' | 'shiftKey' | 'preventDefault'
>

/** Answers whether the key was one for a style. */
export function styleByKey(event: PressedKey) {
  const style = STYLE_KEYS.get(event.key.toLowerCase())
  if (!style || !(event.metaKey || event.ctrlKey) || event.altKey || event.shiftKey) return false
  event.preventDefault()
  document.execCommand(style)
  return true
}

/** Keeps a paste apart from what was typed before, which undo would take back with it. Setting the caret is enough for that. */
function beginUndoStep() {
  const selection = getSelection()
  if (selection?.isCollapsed) selection.collapse(selection.anchorNode, selection.anchorOffset)
}

/** As if typed: how it looked where it comes from stays there. */
export function pasteText(clipboard: DataTransfer, { multiline }: { multiline: boolean }) {
  const text = clipboard.getData('text/plain').replace(/\r\n?|[\u2028\u2029]/g, '\n')
  beginUndoStep()
  document.execCommand('insertText', false, multiline ? text : text.replaceAll('\n', ' '))
  beginUndoStep()
}

/** How the text right in an element of the field looks, whose weight is bold from `boldWeight` on. */
export function shownStyle(element: Element, field: Element, boldWeight: number): CharStyle {
  const { fontWeight, fontStyle } = getComputedStyle(element)
  let underline = false
  // An underline is drawn under all that an element holds, without their knowing.
  for (let at: Element | null = element; at && !underline; at = at === field ? null : at.parentElement) {
    underline = getComputedStyle(at).textDecorationLine.includes('underline')
  }
  return { bold: Number(fontWeight) >= boldWeight, italic: fontStyle !== 'normal', underline }
}
