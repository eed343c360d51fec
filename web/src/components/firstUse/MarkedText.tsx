import { Fragment, type ReactNode } from 'react'
import { helpRuns } from '../../data/inlineMarks.ts'
import { setupParts } from '../../data/setupWords.ts'
import { StyledRun } from '../controls/StyledRun.tsx'

/** What shows in place of a link's words. */
export type LinkView = (words: string) => ReactNode

interface MarkedTextProps {
  text: string
  /** The class of what is bold. */
  bold?: string | undefined
  /** In the order of the text; a link without one shows its words alone. */
  links?: readonly LinkView[]
}

/** One line of setup's words, with its styles and links. */
export function MarkedText({ text, bold, links = [] }: MarkedTextProps) {
  return setupParts(text).map((part, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a part has nothing but its place to be known by, and keeps no state.
    <Fragment key={index}>
      {'link' in part
        ? (links[part.index]?.(part.link) ?? part.link)
        : helpRuns(part.text).map((run, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a run of one style, too, has nothing but its place to be known by.
            <StyledRun key={place} run={run} bold={bold} />
          ))}
    </Fragment>
  ))
}
