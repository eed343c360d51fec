import { CARET_HOLDER } from './helpPageBlocks.ts'
import { blockKind } from './helpSurface.ts'

/** Where the user writes in a page of help, and what the keys do there that would break the page up. */

/** The block that the selection begins in; null while it's elsewhere. */
export function caretBlock(surface: Element) {
  let { anchorNode: at = null } = getSelection() ?? {}
  while (at && at.parentNode !== surface) at = at.parentNode
  return at instanceof Element ? at : null
}

function isCaretAt(edge: 'start' | 'end', block: Element) {
  const selection = getSelection()
  if (!selection?.isCollapsed || !selection.anchorNode) return false
  const between = document.createRange()
  between.selectNodeContents(block)
  if (edge === 'start') between.setEnd(selection.anchorNode, selection.anchorOffset)
  else between.setStart(selection.anchorNode, selection.anchorOffset)
  return between.toString().replace(CARET_HOLDER, '') === ''
}

const isSectionHead = (block: Element | null) =>
  block !== null && ['title', 'heading'].includes(blockKind(block))

/** A title, a heading or a term stays one; what is written on after it is a paragraph. */
function writeOnAfter(block: Element, surface: Element) {
  getSelection()?.selectAllChildren(block)
  getSelection()?.collapseToEnd()
  document.execCommand('insertParagraph')
  const next = caretBlock(surface)
  if (next && blockKind(next) !== 'paragraph') document.execCommand('formatBlock', false, 'p')
}

type PressedKey = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'metaKey' | 'altKey' | 'preventDefault'>

/** Keeps the blocks apart that a page needs; all else is the browser's to do. */
export function editBlocksByKey(event: PressedKey, surface: Element) {
  const block = caretBlock(surface)
  if (!block) return
  const isKept =
    (event.key === 'Enter' && blockKind(block) !== 'paragraph') ||
    (event.key === 'Backspace' && isSectionHead(block) && isCaretAt('start', block)) ||
    (event.key === 'Delete' && isSectionHead(block.nextElementSibling) && isCaretAt('end', block))
  if (!isKept) return
  event.preventDefault()
  const { key, shiftKey, metaKey, altKey } = event
  if (key !== 'Enter' || shiftKey || metaKey || altKey || isCaretAt('start', block)) return
  writeOnAfter(block, surface)
}
