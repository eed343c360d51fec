/*
 * Joins the help's words with the shapes that say which pages and sections exist, and prepares the
 * result for one reader. The pages are built once with all their entries and flags; `helpPages`
 * then drops what the edition or the beta scope excludes and fills in the names. Its result is
 * what the later functions narrow to a tab or step, or search for the entry behind a part of the
 * screen. Entries are tied together by ids of the form section/key, so a changed id also loses its
 * flags.
 */
import type { HelpWords } from '#shared/helpWords.ts'
import { withAppName } from './appName.ts'
import { BETA_SCOPE } from './betaScope.ts'
import { mainViewLabel } from './edition.ts'
import builtIn from './help.json'
import { type HelpItemFlags, ITEM_FLAGS, SHAPES } from './helpShape.ts'
import { escapeHelpInline, helpPlainText } from './inlineMarks.ts'
import { DEFAULT_TRIAGE_LABELS } from './triage.ts'

export interface HelpItem extends HelpItemFlags {
  /** Its section's id, a slash and its own key. */
  id: string
  term: string
  text: string
  more?: readonly string[]
}

type SectionShape = (typeof SHAPES)[number]['sections'][number]

export interface HelpSection extends SectionShape {
  heading: string
  body?: readonly string[]
  items?: readonly HelpItem[]
}

export interface HelpPage {
  id: string
  title: string
  intro: string
  sections: readonly HelpSection[]
}

export const HELP_WORDS: HelpWords = builtIn

/** The id of an entry that is called so. */
export const helpItemId = (sectionId: string, term: string) =>
  `${sectionId}/${term
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')}`

/**
 * Words and shapes are kept apart and can drift; this stops at the first id that has a shape but
 * no words.
 */
function wordsFor<Words>(all: Record<string, Words>, id: string, kind: 'page' | 'section') {
  const words = all[id]
  if (!words) throw new Error(`help.json has no words for ${kind} ${id}`)
  return words
}

function buildSection(words: HelpWords, shape: SectionShape): HelpSection {
  const { heading, body, items } = wordsFor(words.sections, shape.id, 'section')
  return {
    ...shape,
    heading,
    ...(body && { body }),
    ...(items && {
      items: Object.entries(items).map(([key, item]) => {
        // An entry without a key gets its id from its term, without style marks: "Start over…"
        // ends in `start-over`. Rewording such a term therefore changes its id.
        const id = key ? `${shape.id}/${key}` : helpItemId(shape.id, helpPlainText(item.term))
        return { id, ...item, ...ITEM_FLAGS.get(id) }
      }),
    }),
  }
}

/** The pages as they are written, with all that shows only here or there. */
export const buildHelpPages = (words = HELP_WORDS): HelpPage[] =>
  SHAPES.map(({ id, sections }) => ({
    id,
    ...wordsFor(words.pages, id, 'page'),
    sections: sections.map((shape) => buildSection(words, shape)),
  }))

/**
 * Runs on import, so missing words throw as soon as this module is loaded.
 */
export const HELP_PAGES = buildHelpPages()

/** What the user calls things. */
export interface HelpNames {
  main: string
  keepers: string
  maybe: string
}

export const DEFAULT_HELP_NAMES: HelpNames = {
  main: mainViewLabel('music'),
  keepers: DEFAULT_TRIAGE_LABELS.keepers,
  maybe: DEFAULT_TRIAGE_LABELS.hold,
}

interface HelpPagesOptions {
  /** `showsLyricsView` of the edition. */
  lyrics?: boolean
  /**
   * When given, the pages are built from these on each call instead of taken from `HELP_PAGES`.
   */
  words?: HelpWords
  appName?: string
}

/**
 * What names no feature is always on.
 */
const isOn = ({ feature }: HelpItemFlags) => feature === undefined || BETA_SCOPE[feature]

/** The pages as they read in this app. */
export function helpPages(
  names = DEFAULT_HELP_NAMES,
  { lyrics = true, words, appName }: HelpPagesOptions = {},
): HelpPage[] {
  // The app's name goes in first, then the user's names in a single pass, so a placeholder typed
  // into a name isn't filled again. The replacement is a function because a `$&` in a name would
  // have a meaning in a plain string.
  const fill = (text: string) =>
    withAppName(text, appName).replace(/\{(main|keepers|maybe)\}/g, (_, name: keyof HelpNames) =>
      escapeHelpInline(names[name]),
    )
  const shows = (item: HelpItem) => isOn(item) && !(lyrics ? item.workOnly : item.musicOnly)

  // The flags are left behind, having done their work in `shows`. Optional fields stay absent
  // rather than becoming undefined.
  const fillItem = ({ id, term, text, more }: HelpItem): HelpItem => ({
    id,
    term: fill(term),
    text: fill(text),
    ...(more && { more: more.map(fill) }),
  })
  // `feature` is taken out, while the rest of the shape, such as `tab` and `step`, is passed on
  // for narrowing.
  const fillSection = ({ feature: _, heading, body, items, ...section }: HelpSection): HelpSection => ({
    ...section,
    heading: fill(heading),
    ...(body && { body: body.map(fill) }),
    ...(items && { items: items.filter(shows).map(fillItem) }),
  })
  return (words ? buildHelpPages(words) : HELP_PAGES).map(({ id, title, intro, sections }) => ({
    id,
    title: fill(title),
    intro: fill(intro),
    sections: sections.filter(isOn).map(fillSection),
  }))
}

export const helpViewFor = (viewMode: string) => (viewMode === 'settings' ? 'settings' : 'notebook')

/** Setup has its help only while it's on screen. */
export const helpPagesInReach = (pages: readonly HelpPage[], isSetup: boolean) =>
  pages.filter(({ id }) => id !== 'setup' || isSetup)

/**
 * Keeps the first matching section only. With none the page is returned whole and unchanged, and a
 * blank heading adds nothing to the title.
 */
function narrowed(page: HelpPage, isShown: (section: HelpSection) => boolean): HelpPage {
  const section = page.sections.find(isShown)
  if (!section) return page
  const title = section.heading.trim() ? `${page.title} › ${section.heading}` : page.title
  return { ...page, title, sections: [section] }
}

export const helpForSettingsTab = (page: HelpPage, tab: string) =>
  narrowed(page, (section) => section.tab === tab)
export const helpForFirstUseStep = (page: HelpPage, step: string) =>
  narrowed(page, (section) => section.step === step)

export interface HelpEntry {
  page: HelpPage
  section: HelpSection
  /** Absent when the whole section was asked for. */
  item?: HelpItem
}

/** What there is about a part of the screen, by its `data-help`. */
export function findHelpEntry(pages: readonly HelpPage[], id: string): HelpEntry | null {
  const [sectionId] = id.split('/')
  for (const page of pages) {
    const section = page.sections.find((each) => each.id === sectionId)
    if (!section) continue
    // An id without a slash means the section itself.
    if (id === sectionId) return { page, section }
    const item = section.items?.find((each) => each.id === id)
    // An entry that isn't there gives null even though its section was found, so callers don't get
    // the section in its place.
    return item ? { page, section, item } : null
  }
  return null
}
