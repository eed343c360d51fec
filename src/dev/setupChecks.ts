/*
 * Decides whether an edited setup text can take the place of the one a build shipped, and answers
 * null or the first problem as a sentence. setupTextProblem settles whether the address can be
 * edited at all, then hands the text to the rules for a page or for the tips card. The list of
 * editable keys drives both the section check and the key check.
 */
import { linesOf } from '../shared/linesOf.ts'
import type { SetupWords } from '../shared/setupEditing.ts'
import { SETUP_PAGES } from '../shared/setupPage.ts'
import { textOr } from '../shared/textOr.ts'
import { modelsPageProblem, stepPageProblem, welcomePageProblem } from './setupPageChecks.ts'
import { lengthProblem, linksAndMarksProblem, placeholdersProblem } from './setupTextChecks.ts'
import { valueAt } from './wordAddress.ts'

const TIPS_MAX_CHARS = 4000

export const SETUP_EDITABLE_KEYS = [
  'welcome/page',
  'models/page',
  'voiceMemos/page',
  'notes/page',
  'name/page',
  'ready/page',
  'ready/tips',
]

/**
 * The Set leaves one `ready` for ready/page and ready/tips.
 */
export const SETUP_EDITABLE_SECTIONS = [
  ...new Set(SETUP_EDITABLE_KEYS.map((address) => address.replace(/\/.*/, ''))),
]

export const setupTextEditable = (section: string, key: string) =>
  SETUP_EDITABLE_KEYS.includes(`${section}/${key}`)

export const findSetupText = (words: SetupWords, section: string, key: string) =>
  textOr(valueAt(words, ['sections', section, key]), null)

function pageProblem(section: string, shipped: string, text: string) {
  if (section === 'welcome') return welcomePageProblem(shipped, text)
  const places = SETUP_PAGES[section]
  // A section without an entry in SETUP_PAGES falls through to the rules of the models page.
  return places ? stepPageProblem(shipped, text, places) : modelsPageProblem(shipped, text)
}

function tipsProblem(shipped: string, text: string) {
  if (!linesOf(text)[0]?.trim()) return 'The first line is the card’s heading, and it’s empty'
  return (
    lengthProblem(text, TIPS_MAX_CHARS) ??
    placeholdersProblem(shipped, text) ??
    linksAndMarksProblem(linesOf(shipped), linesOf(text))
  )
}

/** Why a build that shipped with these words can't show that text in the place of its own; null when it can. */
export function setupTextProblem(shipped: SetupWords, section: string, key: string, text: string) {
  // Goes before the lookup, so a name such as `constructor` is refused without being looked up.
  if (!SETUP_EDITABLE_SECTIONS.includes(section)) return `Setup’s ${section} words can’t be edited yet`
  const shippedText = findSetupText(shipped, section, key)
  if (shippedText === null) return `No setup words at ${section}/${key}`
  if (!setupTextEditable(section, key)) return `Setup’s ${section}/${key} can’t be edited yet`
  if (!text.trim()) return 'It can’t be empty'
  return key === 'page' ? pageProblem(section, shippedText, text) : tipsProblem(shippedText, text)
}
