import type { SetupWords } from '#shared/setupEditing.ts'
import { LINK, PLACEHOLDER, welcomePageTitle } from '#shared/setupPage.ts'
import { withAppName } from './appName.ts'
import { helpPlainText } from './inlineMarks.ts'
import builtIn from './setup.json'

type Sections = typeof builtIn.sections
export type SetupSection = keyof Sections
export type SetupKey<Section extends SetupSection> = keyof Sections[Section] & string

export type SetupVars = Readonly<Record<string, string | number>>

export const SETUP_WORDS: SetupWords = builtIn

/** A placeholder without a value stays as written. */
export const fillSetup = (text: string, vars: SetupVars = {}) =>
  text.replace(PLACEHOLDER, (whole, name) => (Object.hasOwn(vars, name) ? String(vars[name]) : whole))

/** An edited copy may be older than a text: it takes from the built-in words what it lacks. */
const findText = (words: SetupWords, section: string, key: string) =>
  words.sections[section]?.[key] ?? SETUP_WORDS.sections[section]?.[key]

export function setupText(words: SetupWords, section: string, key: string, vars?: SetupVars) {
  const text = findText(words, section, key)
  if (text === undefined) throw new Error(`setup.json has no ${section}/${key}`)
  return fillSetup(text, vars)
}

export function setupStepTitle(words: SetupWords, step: string) {
  const page = findText(words, step, 'page')
  return page === undefined ? setupText(words, step, 'title') : welcomePageTitle(page)
}

export type SetupPart = { text: string } | { link: string; index: number }

/** Cuts a text at its links, in their order. */
export function setupParts(text: string) {
  const parts: SetupPart[] = []
  let from = 0
  for (const [index, match] of Array.from(text.matchAll(LINK)).entries()) {
    const [whole, link = ''] = match
    if (match.index > from) parts.push({ text: text.slice(from, match.index) })
    parts.push({ link, index })
    from = match.index + whole.length
  }
  if (from < text.length) parts.push({ text: text.slice(from) })
  return parts
}

/** What a reader sees, where neither links nor styles can be shown. */
export const setupPlainText = (text: string) => helpPlainText(text.replace(LINK, '$1'))

export const withSetupText = (words: SetupWords, section: string, key: string, text: string): SetupWords => ({
  ...words,
  sections: { ...words.sections, [section]: { ...words.sections[section], [key]: text } },
})

/** As they read in this app. They aren't to be edited: whatever is saved is read in the other product, too. */
export const withAppNameInSetup = ({ sections }: SetupWords, appName: string): SetupWords => ({
  sections: Object.fromEntries(
    Object.entries(sections).map(([section, texts]) => [
      section,
      Object.fromEntries(Object.entries(texts).map(([key, text]) => [key, withAppName(text, appName)])),
    ]),
  ),
})
