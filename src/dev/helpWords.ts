import { replaceJsonFile } from '../filesystem/jsonFile.ts'
import { readHelpWords } from '../help/bundledHelp.ts'
import type { HelpItem, HelpSection, HelpWords } from '../shared/helpWords.ts'
import { isRecord } from '../shared/isRecord.ts'
import { isTextList } from '../shared/isTextList.ts'
import { putAt, valueAt } from './wordAddress.ts'

type PageWords = HelpWords['pages'][string]

/** What is edited as a whole: a page's title and introduction, or a section. */
export type HelpUnit = PageWords | HelpSection

const isPage = (value: unknown): value is PageWords =>
  isRecord(value) && typeof value.title === 'string' && typeof value.intro === 'string'

const areParagraphs = (value: unknown): value is string[] | undefined =>
  value === undefined || isTextList(value)

function itemWords(value: unknown): HelpItem | null {
  if (!isRecord(value)) return null
  const { term, text, more } = value
  if (typeof term !== 'string' || typeof text !== 'string' || !areParagraphs(more)) return null
  return { term, text, ...(more?.length && { more }) }
}

/** A section's words as they're stored: in their order, and without what is empty. Null for anything else. */
function sectionWords(value: unknown): HelpSection | null {
  if (!isRecord(value)) return null
  const { heading, body, items = {} } = value
  if (typeof heading !== 'string' || !areParagraphs(body) || !isRecord(items)) return null
  const entries: [string, HelpItem][] = []
  for (const [key, item] of Object.entries(items)) {
    const words = itemWords(item)
    // Whatever points at an entry names its section, a slash and its key.
    if (!words || key.includes('/')) return null
    entries.push([key, words])
  }
  return {
    heading,
    ...(body?.length && { body }),
    ...(entries.length && { items: Object.fromEntries(entries) }),
  }
}

/** By their addresses, the pages first. */
export const helpUnits = ({ pages, sections }: HelpWords): [address: string, unit: HelpUnit][] => [
  ...Object.entries(pages)
    .filter(([, page]) => isPage(page))
    .map(([id, page]): [string, HelpUnit] => [`pages/${id}`, page]),
  ...Object.entries(sections)
    .filter(([, section]) => sectionWords(section))
    .map(([id, section]): [string, HelpUnit] => [`sections/${id}`, section]),
]

const isHelpAddress = (words: HelpWords, address: string) =>
  typeof valueAt(words, address.split('/')) === 'string'

/** Replaces one text. Answers whether there was one. */
export function writeHelpText(address: string, text: string, file: string) {
  const words = readHelpWords(file)
  if (!isHelpAddress(words, address)) return false
  putAt(words, address, text)
  replaceJsonFile(file, words)
  return true
}

/** Replaces a page's title and introduction, and the sections that it lists. Answers what is wrong with them. */
export function writeHelpPage(pageId: string, page: unknown, file: string): string | null {
  const words: unknown = readHelpWords(file)
  if (!isRecord(words) || !isRecord(words.pages) || !isRecord(words.sections)) {
    return 'help.json is not as expected'
  }
  if (!Object.hasOwn(words.pages, pageId)) return `No help page ${pageId}`
  if (!isPage(page)) return 'A page needs a title and an intro'
  const { title, intro, sections }: PageWords & { sections?: unknown } = page
  if (!Array.isArray(sections)) return 'A page needs its sections'

  const changed: [id: string, words: HelpSection][] = []
  for (const section of sections) {
    if (!isRecord(section) || typeof section.id !== 'string') return 'A section needs its id'
    const { id } = section
    if (!Object.hasOwn(words.sections, id)) return `No help section ${id}`
    const checked = sectionWords(section.words)
    if (!checked) return `The words of section ${id} are not as expected`
    changed.push([id, checked])
  }
  Object.assign(words.pages, { [pageId]: { title, intro } })
  Object.assign(words.sections, Object.fromEntries(changed))
  replaceJsonFile(file, words)
  return null
}
