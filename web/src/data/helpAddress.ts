import type { HelpWords } from '#shared/helpWords.ts'

/** Where a string of help stands in its words: the keys that lead down to it. */

const itemAddress = (itemId: string) => {
  const [section, key] = itemId.split('/')
  return `sections/${section}/items/${key}`
}

export const helpAddress = {
  pageTitle: (pageId: string) => `pages/${pageId}/title`,
  pageIntro: (pageId: string) => `pages/${pageId}/intro`,
  heading: (sectionId: string) => `sections/${sectionId}/heading`,
  body: (sectionId: string, at: number) => `sections/${sectionId}/body/${at}`,
  term: (itemId: string) => `${itemAddress(itemId)}/term`,
  text: (itemId: string) => `${itemAddress(itemId)}/text`,
  more: (itemId: string, at: number) => `${itemAddress(itemId)}/more/${at}`,
}

function step(holder: unknown, key: string): unknown {
  if (typeof holder !== 'object' || holder === null || !Object.hasOwn(holder, key)) return undefined
  return Array.isArray(holder) && !/^\d+$/.test(key) ? undefined : Reflect.get(holder, key)
}

/** Null where there is no string. */
export function helpText(words: HelpWords, address: string) {
  const found = address.split('/').reduce(step, words)
  return typeof found === 'string' ? found : null
}

/** The words with another string in that place, or null where there is none to replace. */
export function withHelpText(words: HelpWords, address: string, text: string) {
  if (helpText(words, address) === null) return null
  const changed = structuredClone(words)
  const keys = address.split('/')
  const holder = keys.slice(0, -1).reduce(step, changed) as object
  Reflect.set(holder, keys.at(-1) ?? '', text)
  return changed
}
