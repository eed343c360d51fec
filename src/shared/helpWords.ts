import { isRecord } from './isRecord.ts'

/** An entry of a help section: a term, what it means, and more for whoever wants it. */
export interface HelpItem {
  term: string
  text: string
  more?: string[]
}

export interface HelpSection {
  heading: string
  body?: string[]
  items?: Record<string, HelpItem>
}

/** The words of the help panel. */
export interface HelpWords {
  pages: Record<string, { title: string; intro: string }>
  sections: Record<string, HelpSection>
}

/** What the panel shows: the help the app shipped with, unless other words were published for its version. */
export type HelpWordsInForce = { source: 'bundled' } | { source: 'remote'; n: number; words: HelpWords }

/** The form of the words; a later one may look different. */
export const HELP_SCHEMA = 1

const MAX_CHARS = 262_144
const MAX_STRING_CHARS = 4000

const isText = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= MAX_STRING_CHARS
const isTexts = (value: unknown) => Array.isArray(value) && value.every(isText)

const hasOnly = (value: unknown, ...keys: string[]): value is Record<string, unknown> =>
  isRecord(value) && Object.keys(value).every((key) => keys.includes(key))

const keysOf = (value: object) => JSON.stringify(Object.keys(value).sort())
const sameKeys = (one: object, other: object) => keysOf(one) === keysOf(other)

function sectionFault(id: string, section: unknown) {
  if (!hasOnly(section, 'heading', 'body', 'items') || !isText(section.heading)) {
    return `section ${id} is not text`
  }
  if (section.body !== undefined && !isTexts(section.body)) return `section ${id} body is not text`
  if (section.items === undefined) return null
  if (!isRecord(section.items)) return `section ${id} items are not entries`
  for (const [itemId, item] of Object.entries(section.items)) {
    const isEntry = hasOnly(item, 'term', 'text', 'more') && isText(item.term) && isText(item.text)
    if (!isEntry || (item.more !== undefined && !isTexts(item.more)))
      return `entry ${id}/${itemId} is not text`
  }
  return null
}

export type HelpWordsCheck = { ok: true; words: HelpWords } | { ok: false; error: string }

function wordsFault(words: unknown, shipped: HelpWords | null) {
  if (!hasOnly(words, 'pages', 'sections')) return 'not help in schema 1'
  if (JSON.stringify(words).length > MAX_CHARS) return 'too large'
  const { pages, sections } = words
  if (!isRecord(pages) || !isRecord(sections)) return 'no pages or sections'
  if (shipped && !sameKeys(pages, shipped.pages)) return 'not this version’s pages'
  if (shipped && !sameKeys(sections, shipped.sections)) return 'not this version’s sections'
  for (const [id, page] of Object.entries(pages)) {
    if (!hasOnly(page, 'title', 'intro') || !isText(page.title) || !isText(page.intro)) {
      return `page ${id} is not text`
    }
  }
  for (const [id, section] of Object.entries(sections)) {
    const fault = sectionFault(id, section)
    if (fault) return fault
  }
  return null
}

/**
 * Whether these are help words, and nothing but text. The app also gives the help that it shipped with, whose pages and
 * sections are its screens: published words must have the same.
 */
export function checkHelpWords(words: unknown, shipped: HelpWords | null): HelpWordsCheck {
  const error = wordsFault(words, shipped)
  return error === null ? { ok: true, words: words as HelpWords } : { ok: false, error }
}
