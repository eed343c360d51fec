import type { HelpPage, HelpSection } from './help.ts'
import { helpPlainText } from './inlineMarks.ts'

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
