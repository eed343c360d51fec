import { linesOf } from './linesOf.ts'

/**
 * The light markup in which a page of setup is written. The first line is its title. Below it stand paragraphs, lists
 * and headings, `[[name]]` where one of the page's controls belongs, and, between `:::name` and `:::`, what only one
 * state of the page shows. Nothing is refused: what is almost markup is text.
 */

/** Blank lines above a block beyond the first; absent for none. */
interface Spaced {
  gap?: number
}

export interface ParagraphBlock extends Spaced {
  kind: 'paragraph'
  lines: string[]
}

export interface ListBlock extends Spaced {
  kind: 'list'
  /** The lines before the first bullet. */
  lead: string[]
  /** Of each bullet, its lines. */
  items: string[][]
}

export interface HeadingBlock extends Spaced {
  kind: 'heading'
  text: string
}

export interface MarkerBlock extends Spaced {
  kind: 'marker'
  name: string
  /** The control's own words, when it has any. */
  lines?: string[]
}

export type PlainPageBlock = ParagraphBlock | ListBlock | HeadingBlock | MarkerBlock

export interface FencedBlock {
  kind: 'fenced'
  name: string
  blocks: PlainPageBlock[]
}

export type SetupPageBlock = PlainPageBlock | FencedBlock

export interface ParsedSetupPage {
  title: string
  blocks: SetupPageBlock[]
}

export const MARKER = /^\[\[([a-z]+)\]\](.*)$/s
export const OPEN_ANY = /^:::([a-z]+)\s*$/
export const CLOSE = /^:::\s*$/
export const HEADING = /^##\s+(.*)$/s
export const BULLET = /^- (.*)$/s

/** What the window puts a value in for. */
export const PLACEHOLDER = /\{(\w+)\}/g
/** [Like this]: whoever shows it knows where it leads. */
export const LINK = /\[([^\]]+)\]/g

export interface SetupPagePlaces {
  markers: readonly string[]
  fences: readonly string[]
}

/** The controls and the states that each page has a place for. */
export const SETUP_PAGES: Readonly<Record<string, SetupPagePlaces>> = {
  voiceMemos: { markers: ['access'], fences: ['ask', 'blocked'] },
  notes: { markers: ['notes'], fences: [] },
  name: { markers: ['profile', 'terms'], fences: [] },
  ready: { markers: ['library'], fences: [] },
}

export const welcomePageTitle = (text: string) => (text.split('\n', 1)[0] ?? '').trim()

const spaced = (gap: number): Spaced => (gap > 0 ? { gap } : {})

/** The block that lines without a blank one between them make. */
export function chunk(lines: readonly string[], gap = 0): ParagraphBlock | ListBlock {
  const first = lines.findIndex((line) => BULLET.test(line))
  if (first < 0) return { kind: 'paragraph', lines: [...lines], ...spaced(gap) }
  const items: string[][] = []
  for (const line of lines.slice(first)) {
    const bullet = BULLET.exec(line)?.[1]
    if (bullet === undefined) items.at(-1)?.push(line)
    else items.push([bullet])
  }
  return { kind: 'list', lead: lines.slice(0, first), items, ...spaced(gap) }
}

export function parseWelcomePage(text: string): ParsedSetupPage {
  const [title = '', ...lines] = linesOf(text)
  const blocks: SetupPageBlock[] = []
  let fence: FencedBlock | null = null
  let run: string[] = []
  let runGap = 0
  /** The one that takes the lines straight under it as its words. */
  let marker: MarkerBlock | null = null
  // Blank lines on both sides of a fence's own lines count once, by the longer stretch.
  let blanks = 0
  let blanksBeforeFence = 0

  const gap = () => Math.max(blanks, blanksBeforeFence) - 1
  const add = (block: PlainPageBlock) => (fence?.blocks ?? blocks).push(block)
  const endBlock = () => {
    if (run.length) add(chunk(run, runGap))
    run = []
    marker = null
  }
  const startContent = () => {
    blanks = 0
    blanksBeforeFence = 0
  }
  const passFence = (next: FencedBlock | null) => {
    endBlock()
    blanksBeforeFence = Math.max(blanks, blanksBeforeFence)
    blanks = 0
    fence = next
    if (next) blocks.push(next)
  }

  for (const line of lines) {
    const fenceName = OPEN_ANY.exec(line)?.[1]
    const heading = HEADING.exec(line)?.[1]
    const [, markerName, markerWords = ''] = MARKER.exec(line) ?? []

    if (fenceName !== undefined) {
      passFence({ kind: 'fenced', name: fenceName, blocks: [] })
    } else if (CLOSE.test(line)) {
      passFence(null)
    } else if (markerName !== undefined) {
      endBlock()
      const words = markerWords.trim()
      marker = { kind: 'marker', name: markerName, ...(words && { lines: [words] }), ...spaced(gap()) }
      add(marker)
      startContent()
    } else if (heading !== undefined) {
      endBlock()
      add({ kind: 'heading', text: heading.trim(), ...spaced(gap()) })
      startContent()
    } else if (!line.trim()) {
      endBlock()
      blanks += 1
    } else if (marker) {
      marker.lines = [...(marker.lines ?? []), line]
    } else {
      if (!run.length) runGap = gap()
      run.push(line)
      startContent()
    }
  }
  endBlock()
  return { title: title.trim(), blocks }
}
