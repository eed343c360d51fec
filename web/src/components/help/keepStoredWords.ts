import type { HelpPageWords } from '#shared/helpEditing.ts'
import type { HelpItem, HelpSection, HelpWords } from '#shared/helpWords.ts'
import { blockText, helpParagraphs } from './helpPageBlocks.ts'

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** An entry may be called like something that every object has. */
const ownOf = (items: HelpSection['items'], key: string) =>
  items && Object.hasOwn(items, key) ? items[key] : undefined

/**
 * The texts as they were read, but for those that read as a stored one does: that one is given back. One with blank lines
 * in it was read as several.
 */
function keepTexts(read: readonly string[], stored: readonly string[]) {
  const known = stored.map((text) => ({ text, parts: helpParagraphs(text).map(blockText).filter(Boolean) }))
  const kept: string[] = []
  let from = 0
  for (let at = 0; at < read.length; ) {
    const found = known.findIndex(
      ({ parts }, index) =>
        index >= from && parts.length > 0 && isSame(parts, read.slice(at, at + parts.length)),
    )
    const match = known[found]
    kept.push(match?.text ?? read[at] ?? '')
    at += match?.parts.length ?? 1
    if (match) from = found + 1
  }
  return kept
}

function keepItem(read: HelpItem, opened: HelpItem | undefined, stored: HelpItem | undefined): HelpItem {
  if (!opened || !stored) return read
  if (isSame(read, opened)) return stored
  const [text = '', ...more] = keepTexts(
    [read.text, ...(read.more ?? [])],
    [stored.text, ...(stored.more ?? [])],
  )
  return { term: read.term === opened.term ? stored.term : read.term, text, ...(more.length && { more }) }
}

function keepSection(read: HelpSection, opened: HelpSection, stored: HelpSection): HelpSection {
  if (isSame(read, opened)) return stored
  const { heading, body, items } = read
  return {
    heading: heading === opened.heading ? stored.heading : heading,
    ...(body && { body: keepTexts(body, stored.body ?? []) }),
    ...(items && {
      items: Object.fromEntries(
        Object.entries(items).map(([key, item]) => [
          key,
          keepItem(item, ownOf(opened.items, key), ownOf(stored.items, key)),
        ]),
      ),
    }),
  }
}

/** The page as it was read, with the stored words in place of all that reads as it did when the page was opened. */
export function keepStoredWords(
  read: HelpPageWords,
  opened: HelpPageWords,
  stored: HelpWords,
  pageId: string,
): HelpPageWords {
  const page = stored.pages[pageId]
  return {
    title: page && read.title === opened.title ? page.title : read.title,
    intro: page && read.intro === opened.intro ? page.intro : read.intro,
    sections: read.sections.map(({ id, words }) => {
      const before = opened.sections.find((section) => section.id === id)?.words
      const known = stored.sections[id]
      return { id, words: before && known ? keepSection(words, before, known) : words }
    }),
  }
}
