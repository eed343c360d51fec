import type { HelpPageWords } from '#shared/helpEditing.ts'
import type { HelpItem, HelpSection, HelpWords } from '#shared/helpWords.ts'
import { helpItemId } from '../../data/help.ts'
import { helpInlineText, helpPlainText, trimRuns, wordsOf } from '../../data/inlineMarks.ts'
import { blockText, type HelpPageBlock, type HelpPagePart, wholeHelpPage } from './helpPageBlocks.ts'
import { keepStoredWords } from './keepStoredWords.ts'

/** What the page was opened with: the words as they're stored, and what the editor made of them. */
export interface OpenedHelpPage {
  words: HelpWords
  blocks: readonly HelpPageBlock[]
}

/** The words of a page, or what is wrong with it as it's written now. */
export type HelpPageReading = { words: HelpPageWords } | { error: string }

interface SectionRead {
  id: string
  heading: string
  body: string[]
  items: Map<string, { term: string; texts: string[] }>
}

const plainText = ({ runs }: HelpPageBlock) => wordsOf(runs).trim()

const joinParagraphs = (paragraphs: readonly HelpPageBlock[]) =>
  helpInlineText(
    paragraphs.flatMap(({ runs }, at) => (at > 0 ? [{ text: '\n\n' }, ...trimRuns(runs)] : trimRuns(runs))),
  )

/** An entry that was split in two has its key twice; the second one, like one typed new, gets a key from its term. */
function keyFor(term: HelpPageBlock, { id, items }: SectionRead) {
  if (term.id && !items.has(term.id)) return term.id
  const key = helpItemId(id, plainText(term)).slice(id.length + 1)
  // An object puts keys that are numbers before all others.
  return /^\d+$/.test(key) ? `n${key}` : key
}

/** Answers what is wrong with it, or null. */
function beginEntry(section: SectionRead, term: HelpPageBlock, sectionName: string) {
  const text = plainText(term)
  if (!text) return `An entry in “${sectionName}” has no term.`
  const key = keyFor(term, section)
  if (!key || key === '__proto__') return `“${text}” needs a letter or a number to make its id from.`
  if (section.items.has(key)) return `Two entries in “${sectionName}” are both “${text}”.`
  section.items.set(key, { term: blockText(term), texts: [] })
  return null
}

function sectionWords({ heading, body, items }: SectionRead): HelpSection {
  const entries = [...items].map(([key, { term, texts }]): [string, HelpItem] => {
    const [text = '', ...more] = texts
    return [key, { term, text, ...(more.length && { more }) }]
  })
  return {
    heading,
    ...(body.length && { body }),
    ...(entries.length && { items: Object.fromEntries(entries) }),
  }
}

function readBlocks(
  blocks: readonly HelpPageBlock[],
  words: HelpWords | undefined,
  part: HelpPagePart,
): HelpPageReading {
  const nameOf = (id: string) => helpPlainText(words?.sections[id]?.heading ?? '') || id
  const [title, ...others] = blocks.filter((block) => block.kind !== 'paragraph' || plainText(block))
  if (title?.kind !== 'title') return { error: 'The page starts with its title.' }

  const intro: HelpPageBlock[] = []
  const sections: SectionRead[] = []
  for (const block of others) {
    const text = plainText(block)
    const section = sections.at(-1)
    if (block.kind === 'title') return { error: `Only one title: “${text}”.` }
    if (block.kind === 'heading') {
      const id = part.sections[sections.length]
      if (id === undefined || block.id !== id) {
        return {
          error: `“${text}” isn’t where a section of this page is: sections can’t be added, moved or removed here.`,
        }
      }
      sections.push({ id, heading: blockText(block), body: [], items: new Map() })
    } else if (block.kind === 'term') {
      if (!section) return { error: `“${text}” comes before the first section.` }
      const error = beginEntry(section, block, nameOf(section.id))
      if (error) return { error }
    } else if (section) {
      const texts = [...section.items.values()].at(-1)?.texts ?? section.body
      texts.push(blockText(block))
    } else if (part.intro) {
      intro.push(block)
    } else {
      return {
        error: `“${text}” comes before the section: the page’s introduction is edited where it shows.`,
      }
    }
  }
  const missing = part.sections[sections.length]
  if (missing !== undefined) {
    return { error: `The section “${nameOf(missing)}” is missing: sections can’t be removed here.` }
  }
  return {
    words: {
      title: blockText(title),
      intro: joinParagraphs(intro),
      sections: sections.map((section) => ({ id: section.id, words: sectionWords(section) })),
    },
  }
}

/** Whatever reads as it did when the page was opened is given back as it was stored, to the character. */
export function readHelpPage(
  blocks: readonly HelpPageBlock[],
  pageId: string,
  before?: OpenedHelpPage,
  part = wholeHelpPage(pageId),
): HelpPageReading {
  const read = readBlocks(blocks, before?.words, part)
  if (!before || 'error' in read) return read
  const opened = readBlocks(before.blocks, before.words, part)
  if ('words' in opened) return { words: keepStoredWords(read.words, opened.words, before.words, pageId) }
  // Nothing can be compared, but an introduction that didn't show wasn't taken out either.
  const intro = part.intro ? read.words.intro : (before.words.pages[pageId]?.intro ?? '')
  return { words: { ...read.words, intro } }
}

/** All words, with the page as it was edited. */
export const withHelpPage = (
  words: HelpWords,
  pageId: string,
  { title, intro, sections }: HelpPageWords,
): HelpWords => ({
  pages: { ...words.pages, [pageId]: { title, intro } },
  sections: {
    ...words.sections,
    ...Object.fromEntries(sections.map((section) => [section.id, section.words])),
  },
})
