import { type HelpRun, joinRuns } from '../../data/inlineMarks.ts'
import { shownStyle } from '../../lib/editableText.ts'
import { CARET_HOLDER, type HelpPageBlock } from './helpPageBlocks.ts'

/** A page of help in an editable element, whose children are its blocks. */

const TAGS = { title: 'h1', heading: 'h2', term: 'h3', paragraph: 'p' } as const
const KINDS = new Map<string, HelpPageBlock['kind']>([
  ['H1', 'title'],
  ['H2', 'heading'],
  ['H3', 'term'],
])

/** Marked words are the only ones that weigh as much. */
const BOLD_WEIGHT = 700

const isBlock = (node: Node): node is HTMLElement =>
  node instanceof HTMLElement && /^(DIV|P|H[1-6]|LI|BLOCKQUOTE|PRE)$/.test(node.tagName)

export const blockKind = (element: Element) => KINDS.get(element.tagName) ?? 'paragraph'

export function writeRunsInto(element: Element, runs: readonly HelpRun[]) {
  for (const { text, bold, italic, underline } of runs) {
    let inner: (Node | string)[] = text
      .split('\n')
      .flatMap((line, at) => (at > 0 ? [document.createElement('br'), line] : [line]))
    const wrap = (tag: 'u' | 'em' | 'strong') => {
      const wrapper = document.createElement(tag)
      wrapper.append(...inner)
      inner = [wrapper]
    }
    if (underline) wrap('u')
    if (italic) wrap('em')
    if (bold) wrap('strong')
    element.append(...inner)
  }
  // It holds an empty line open, which has no height otherwise and no room for the caret.
  if (/(^|\n)$/.test(runs.at(-1)?.text ?? '')) element.append(document.createElement('br'))
}

export function renderHelpBlocks(surface: Element, blocks: readonly HelpPageBlock[]) {
  surface.replaceChildren(
    ...blocks.map(({ kind, id, runs }) => {
      const element = document.createElement(TAGS[kind])
      if (id !== undefined) element.dataset.id = id
      writeRunsInto(element, runs)
      return element
    }),
  )
}

export function readRunsFrom(nodes: Iterable<Node>, surface: Element) {
  const runs: HelpRun[] = []
  const breakLine = () => {
    if (runs.length && !runs.at(-1)?.text.endsWith('\n')) runs.push({ text: '\n' })
  }
  const read = (node: Node) => {
    const style = node.parentElement ? shownStyle(node.parentElement, surface, BOLD_WEIGHT) : {}
    if (node instanceof Text) {
      const text = node.data.replace(CARET_HOLDER, '')
      if (text) runs.push({ ...style, text })
    } else if (node instanceof HTMLBRElement) {
      // As bold as the words around it: otherwise they'd be written as two runs.
      runs.push({ ...style, text: '\n' })
    } else {
      if (isBlock(node)) breakLine()
      node.childNodes.forEach(read)
      if (isBlock(node)) breakLine()
    }
  }
  for (const node of nodes) read(node)
  if (runs.at(-1)?.text === '\n') runs.pop()
  return joinRuns(runs)
}

export function readHelpBlocks(surface: Element) {
  const blocks: HelpPageBlock[] = []
  /** What stands in no block, as one paragraph. */
  let loose: Node[] = []
  const endLoose = () => {
    if (loose.length) blocks.push({ kind: 'paragraph', runs: readRunsFrom(loose, surface) })
    loose = []
  }
  const read = (parent: Element) => {
    for (const node of parent.childNodes) {
      if (!isBlock(node)) {
        loose.push(node)
        continue
      }
      endLoose()
      if ([...node.childNodes].some(isBlock)) {
        read(node)
        endLoose()
        continue
      }
      const kind = blockKind(node)
      const { id } = node.dataset
      const hasId = id !== undefined && (kind === 'heading' || kind === 'term')
      blocks.push({ kind, runs: readRunsFrom(node.childNodes, node), ...(hasId && { id }) })
    }
  }
  read(surface)
  endLoose()
  return blocks
}
