/*
 * Narrows the help pages to the parts that hold a query, and marks the query's words within one
 * text. Both jobs work on the plain text that `helpPlainText` gives, so marks such as ** neither
 * match nor split a word. `searchHelp` cuts the query into words itself, while `foundRuns` is
 * handed such words.
 */
import type { HelpPage, HelpSection } from './help.ts'
import { cutRuns, type HelpRun, helpPlainText, helpRuns } from './inlineMarks.ts'

/**
 * Blanks around the query give empty pieces, which go: ' a ' becomes ['a'], and a blank query
 * becomes [].
 */
export const helpSearchWords = (query: string) => query.toLowerCase().split(/\s+/).filter(Boolean)

/** What each page says about all the words, the page on screen first. */
export function searchHelp(pages: readonly HelpPage[], query: string, currentPageId: string): HelpPage[] {
  const words = helpSearchWords(query)
  if (!words.length) return []
  const matches = (...texts: string[]) => {
    const text = texts.map(helpPlainText).join(' ').toLowerCase()
    return words.every((word) => text.includes(word))
  }
  const found = (section: HelpSection): HelpSection[] => {
    // A heading that holds all the words brings its whole section. Otherwise one paragraph, or one
    // entry's term and text together, must hold them all.
    if (matches(section.heading)) return [section]
    const { body, items, ...head } = section
    const paragraphs = body?.filter((paragraph) => matches(paragraph)) ?? []
    const entries = items?.filter(({ term, text }) => matches(term, text)) ?? []
    if (!paragraphs.length && !entries.length) return []
    return [
      { ...head, ...(paragraphs.length && { body: paragraphs }), ...(entries.length && { items: entries }) },
    ]
  }

  const isCurrent = ({ id }: HelpPage) => id === currentPageId
  return [...pages.filter(isCurrent), ...pages.filter((page) => !isCurrent(page))]
    .map((page) => ({ ...page, sections: page.sections.flatMap(found) }))
    .filter(({ sections }) => sections.length > 0)
}

export interface FoundRun extends HelpRun {
  /** It's what was searched for. */
  found?: true
}

/** The runs of a text, cut where a search word begins or ends. Of two that begin in one place the longer is found. */
export function foundRuns(text: string, searchWords: readonly string[]): FoundRun[] {
  const runs = helpRuns(text)
  if (!searchWords.length) return runs
  // A pattern takes the first alternative that fits, so longer words go first: of 're' and
  // 'record', 'record' is marked whole.
  const patterns = searchWords
    .toSorted((a, b) => b.length - a.length)
    .map((word) => word.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'))
  const words = helpPlainText(text)
  const parts: FoundRun[] = []
  let from = 0
  for (const { 0: match, index } of words.matchAll(new RegExp(patterns.join('|'), 'gi'))) {
    const end = index + match.length
    parts.push(...cutRuns(runs, from, index))
    parts.push(...cutRuns(runs, index, end).map((run): FoundRun => ({ ...run, found: true })))
    from = end
  }
  return [...parts, ...cutRuns(runs, from, words.length)]
}
