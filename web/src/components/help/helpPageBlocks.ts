import type { HelpWords } from '#shared/helpWords.ts'
import { helpPageSectionIds } from '../../data/helpShape.ts'
import {
  type HelpRun,
  helpInlineText,
  helpRuns,
  joinRuns,
  splitRuns,
  trimRuns,
} from '../../data/inlineMarks.ts'

/** A page of help as it's edited: one text, in which each heading and each term keeps its id wherever it moves. */
export interface HelpPageBlock {
  kind: 'title' | 'heading' | 'term' | 'paragraph'
  runs: HelpRun[]
  /** A heading's section, or a term's key. A term that was typed new has none yet. */
  id?: string
}

/** What is edited of a page that shows in parts. */
export interface HelpPagePart {
  sections: readonly string[]
  intro: boolean
}

export const wholeHelpPage = (pageId: string): HelpPagePart => ({
  sections: helpPageSectionIds(pageId),
  intro: true,
})

const BLANK_LINE = /\n[ \t]*\n\s*/g
/** The zero-width space that browsers add where the caret would have no text to stand in. */
export const CARET_HOLDER = /\u200b/g

/** Text that is empty makes one paragraph, so that there is a place to write. */
export const helpParagraphs = (text: string): HelpPageBlock[] =>
  splitRuns(helpRuns(text), BLANK_LINE).map((runs) => ({
    kind: 'paragraph',
    runs: joinRuns(runs.map((run) => ({ ...run, text: run.text.replace(CARET_HOLDER, '') }))),
  }))

/** Its words as they're stored. */
export const blockText = ({ runs }: HelpPageBlock) => helpInlineText(trimRuns(runs))

export function helpPageBlocks(words: HelpWords, pageId: string, part = wholeHelpPage(pageId)) {
  const page = words.pages[pageId]
  if (!page) throw new Error(`help.json has no page ${pageId}`)
  const blocks: HelpPageBlock[] = [{ kind: 'title', runs: helpRuns(page.title) }]
  if (part.intro) blocks.push(...helpParagraphs(page.intro))
  for (const id of part.sections) {
    const section = words.sections[id]
    if (!section) throw new Error(`help.json has no section ${id}`)
    blocks.push({ kind: 'heading', id, runs: helpRuns(section.heading) })
    blocks.push(...(section.body ?? []).flatMap(helpParagraphs))
    for (const [key, { term, text, more = [] }] of Object.entries(section.items ?? {})) {
      blocks.push({ kind: 'term', id: key, runs: helpRuns(term) })
      blocks.push(...[text, ...more].flatMap(helpParagraphs))
    }
  }
  return blocks
}
