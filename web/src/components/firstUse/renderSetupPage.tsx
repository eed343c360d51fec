import { Fragment, type ReactNode } from 'react'
import type { ListBlock, ParagraphBlock, PlainPageBlock, SetupPageBlock } from '#shared/setupPage.ts'
import { setupParts } from '../../data/setupWords.ts'
import { mergeClassNames } from '../../lib/classNames.ts'
import { type LinkView, MarkedText } from './MarkedText.tsx'

/** The classes of a page's texts, by the part they play. What is absent looks like a paragraph. */
export interface PageLook {
  paragraph: string
  heading?: string
  /** Of the first heading, so that it can name a control. */
  headingId?: string
  underHeading?: string
  /** Of all that follows the first control. */
  afterControl?: string
  /** By the name of the fence. */
  fenced?: Readonly<Record<string, string>>
  bold?: string
}

/** What most pages have in common. */
export const CALM_LOOK: PageLook = { paragraph: 'text-soft', bold: 'font-semibold text-text' }

/** Draws a control from its own words; `isFirst` when nothing stands above it. */
export type PageControl = (lines: readonly string[], isFirst: boolean) => ReactNode

export interface SetupPageOptions {
  controls: Readonly<Record<string, PageControl>>
  look: PageLook
  /** The fences whose state the page is in. */
  shown?: readonly string[]
}

/** The links are counted across the lines. */
export function renderPageLines(lines: readonly string[], bold?: string, links: readonly LinkView[] = []) {
  let passed = 0
  return lines.map((line, index) => {
    const own = links.slice(passed)
    passed += setupParts(line).filter((part) => 'link' in part).length
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a line has nothing but its place to be known by, and keeps no state.
      <Fragment key={index}>
        {index > 0 && <br />}
        <MarkedText text={line} bold={bold} links={own} />
      </Fragment>
    )
  })
}

function PageText({
  block,
  bold,
  className,
}: {
  block: ParagraphBlock | ListBlock
  bold: string | undefined
  className: string
}) {
  if (block.kind === 'paragraph') return <p className={className}>{renderPageLines(block.lines, bold)}</p>
  return (
    <div className={className}>
      {block.lead.length > 0 && <p className="mb-1">{renderPageLines(block.lead, bold)}</p>}
      <ul className="grid list-disc gap-2 pl-4 marker:text-accent">
        {block.items.map((lines, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: an item has nothing but its place to be known by, and keeps no state.
          <li key={index}>{renderPageLines(lines, bold)}</li>
        ))}
      </ul>
    </div>
  )
}

/** The blocks of a page from top to bottom, with the page's own controls at their markers. */
export function renderSetupPage(
  blocks: readonly SetupPageBlock[],
  { controls, look, shown = [] }: SetupPageOptions,
) {
  const drawn: ReactNode[] = []
  const draw = (element: ReactNode) => drawn.push(<Fragment key={drawn.length}>{element}</Fragment>)
  let isAfterControl = false
  let isUnderHeading = false
  let { headingId } = look

  const textLook = (fence: string | undefined) => {
    const inFence = fence === undefined ? undefined : look.fenced?.[fence]
    const byPlace = isUnderHeading ? look.underHeading : isAfterControl ? look.afterControl : undefined
    return inFence ?? byPlace ?? look.paragraph
  }

  const drawBlock = (block: PlainPageBlock, fence?: string) => {
    if (block.gap) draw(<div style={{ height: `${block.gap * 1.5}em` }} />)
    const isFirst = drawn.length === 0

    if (block.kind === 'marker') {
      const control = controls[block.name]
      if (control) draw(control(block.lines ?? [], isFirst))
      isAfterControl = true
      isUnderHeading = false
    } else if (block.kind === 'heading') {
      draw(
        <h2 id={headingId} className={mergeClassNames('select-text', !isFirst && 'mt-6', look.heading)}>
          <MarkedText text={block.text} bold={look.bold} />
        </h2>,
      )
      headingId = undefined
      isUnderHeading = true
    } else {
      const space = !isFirst && (isUnderHeading ? 'mt-1' : 'mt-3')
      const className = mergeClassNames('text-pretty select-text', space, textLook(fence))
      draw(<PageText block={block} bold={look.bold} className={className} />)
      isUnderHeading = false
    }
  }

  for (const block of blocks) {
    if (block.kind !== 'fenced') drawBlock(block)
    else if (shown.includes(block.name)) for (const inside of block.blocks) drawBlock(inside, block.name)
  }
  return drawn
}
