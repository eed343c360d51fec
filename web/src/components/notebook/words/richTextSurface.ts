import type { CharStyle } from '#shared/textMarks.ts'
import type { TextMark } from '#shared/transcript.ts'
import { marksFromCharStyles, styledRuns } from '../../../data/textMarks.ts'
import { shownStyle } from '../../../lib/editableText.ts'

/** An editable element that holds lines of words with their styles. */

export interface MarkedLine {
  text: string
  marks?: TextMark[]
}

/** A piece of text and where it stands. */
interface Piece {
  node: Text
  line: number
  start: number
}

interface ReadLine {
  text: string
  /** One for each UTF-16 unit. */
  styles: CharStyle[]
}

const isBlock = (node: Node | null) => node instanceof Element && /^(DIV|P|LI)$/.test(node.tagName)

/** The browser puts a line break at the end of a line to keep it open; that one begins no other. */
function onlyHoldsLineOpen(lineBreak: Element, surface: Element) {
  let last: Node = lineBreak
  while (!last.nextSibling && last.parentNode && last.parentNode !== surface) {
    last = last.parentNode
    if (isBlock(last)) return true
  }
  return false
}

function readSurface(surface: Element, nodes: Iterable<Node> = surface.childNodes) {
  const lines: ReadLine[] = []
  const pieces: Piece[] = []
  const styles = new Map<Element, CharStyle>()
  let line: ReadLine = { text: '', styles: [] }
  let hasBegun = false

  const endLine = () => {
    lines.push(line)
    line = { text: '', styles: [] }
    hasBegun = false
  }
  const styleOf = (element: Element) => {
    const style = styles.get(element) ?? shownStyle(element, surface, 600)
    styles.set(element, style)
    return style
  }
  const readText = (node: Text, parent: Element) => {
    const text = node.data.replaceAll('\u200b', '')
    if (!text) return
    pieces.push({ node, line: lines.length, start: line.text.length })
    line.text += text
    line.styles.push(...Array.from({ length: text.length }, () => styleOf(parent)))
    hasBegun = true
  }
  const read = (nodes: Iterable<Node>, parent: Element) => {
    for (const node of nodes) {
      if (node instanceof Text) readText(node, parent)
      else if (node instanceof HTMLBRElement) {
        if (!onlyHoldsLineOpen(node, surface)) endLine()
        hasBegun = true
      } else if (isBlock(node)) {
        if (hasBegun) endLine()
        const before = lines.length
        read(node.childNodes, node as Element)
        // A block that holds others has no line of its own.
        if (hasBegun || lines.length === before) endLine()
      } else if (node instanceof Element) read(node.childNodes, node)
    }
  }

  read(nodes, surface)
  if (hasBegun) endLine()
  return { lines, pieces }
}

const readNodes = (surface: Element, nodes: Iterable<Node>, baseBold: boolean) =>
  readSurface(surface, nodes).lines.map(({ text, styles }): MarkedLine => {
    const marks = marksFromCharStyles(styles, baseBold)
    return { text, ...(marks && { marks }) }
  })

/** What was read last of each element, by the source of its lines. */
const knownLines = new WeakMap<Element, ReadonlyMap<string, MarkedLine[]>>()

/** Of a whole song, a letter changes one line. The others aren't read again. */
export function readMarkedLines(surface: Element, baseBold: boolean) {
  const blocks = [...surface.children].filter(isBlock)
  if (blocks.length < surface.childNodes.length) return readNodes(surface, surface.childNodes, baseBold)
  const known = knownLines.get(surface)
  const read = new Map<string, MarkedLine[]>()
  knownLines.set(surface, read)
  return blocks.flatMap((block) => {
    const { outerHTML } = block
    const lines = read.get(outerHTML) ?? known?.get(outerHTML) ?? readNodes(surface, [block], baseBold)
    read.set(outerHTML, lines)
    return lines
  })
}

function within(tag: 'u' | 'i' | 'b' | 'span', inner: Node) {
  const element = document.createElement(tag)
  element.append(inner)
  return element
}

/** A division for each line. */
export function writeSurface(surface: Element, lines: readonly MarkedLine[], baseBold: boolean) {
  const rows = lines.map(({ text, marks }) => {
    const row = document.createElement('div')
    for (const { text: words, bold, italic, underline } of styledRuns(text, marks, baseBold)) {
      let run: Node = document.createTextNode(words)
      if (underline) run = within('u', run)
      if (italic) run = within('i', run)
      if (bold && !baseBold) run = within('b', run)
      if (!bold && baseBold) {
        const regular = within('span', run)
        regular.style.fontWeight = 'normal'
        run = regular
      }
      row.append(run)
    }
    // So that an empty line keeps its height, and can hold the caret.
    if (!text) row.append(document.createElement('br'))
    return row
  })
  surface.replaceChildren(...rows)
}

export function placeCaret(surface: Element, line: number, column: number) {
  const { lines, pieces } = readSurface(surface)
  const index = Math.max(0, Math.min(line, lines.length - 1))
  const ofLine = pieces.filter((piece) => piece.line === index)
  const piece = ofLine.find(({ node, start }) => start + node.length >= column) ?? ofLine.at(-1)
  if (piece) {
    const { node, start } = piece
    getSelection()?.collapse(node, Math.max(0, Math.min(column - start, node.length)))
  } else getSelection()?.collapse(surface.children[index] ?? surface, 0)
}

export const selectAllIn = (field: Element) => getSelection()?.selectAllChildren(field)

/** The text under a point of the window. */
export function caretAtPoint(x: number, y: number) {
  // Older browsers know only the second.
  const position = document.caretPositionFromPoint?.(x, y)
  if (position) return { node: position.offsetNode, offset: position.offset }
  const range = document.caretRangeFromPoint?.(x, y)
  return range ? { node: range.startContainer, offset: range.startOffset } : null
}

/** How many characters of the element stand before the caret. */
export function caretOffsetIn(element: Element, { node, offset }: { node: Node; offset: number }) {
  const before = document.createRange()
  before.setStart(element, 0)
  before.setEnd(node, offset)
  return before.toString().length
}

/** The word at the caret, as a double click does. */
export function selectWord() {
  const { anchorNode: node, anchorOffset: at } = getSelection() ?? {}
  if (!(node instanceof Text) || at === undefined) return
  const words = new Intl.Segmenter(undefined, { granularity: 'word' }).segment(node.data)
  const after = words.containing(at)
  const word = after?.isWordLike ? after : words.containing(at - 1)
  if (word) getSelection()?.setBaseAndExtent(node, word.index, node, word.index + word.segment.length)
}
