/*
 * Checks the help from its words to what a reader finds. The shipped words are built into pages
 * and compared with the shapes that place them; then come the variants for each edition, the
 * user's own names, and the narrowing to a tab or a step. Search and marking run on small pages
 * written here, so that their results don't change with the shipped texts. The last test edits
 * single strings by address.
 */
import { expect, test } from 'vitest'
import type { HelpWords } from '#shared/helpWords.ts'
import {
  buildHelpPages,
  DEFAULT_HELP_NAMES,
  findHelpEntry,
  HELP_WORDS,
  type HelpPage,
  helpForFirstUseStep,
  helpForSettingsTab,
  helpItemId,
  helpPages,
  helpPagesInReach,
} from './help.ts'
import { helpAddress, helpText, withHelpText } from './helpAddress.ts'
import { foundRuns, searchHelp } from './helpSearch.ts'
import { flaggedHelpItemIds, helpPageSectionIds } from './helpShape.ts'
import { helpPlainText } from './inlineMarks.ts'

const pageOf = (pages: readonly HelpPage[], id: string) => {
  const page = pages.find((each) => each.id === id)
  // Fails with the page's name instead of a later error about undefined.
  if (!page) throw new Error(`No page ${id}`)
  return page
}
const itemsOf = (pages: readonly HelpPage[]) =>
  pages.flatMap(({ sections }) => sections.flatMap(({ items = [] }) => items))
/**
 * Swaps one section in a copy. The others have to stay, as building throws for any section without
 * words.
 */
const withSection = (id: string, section: HelpWords['sections'][string]): HelpWords => ({
  ...HELP_WORDS,
  sections: { ...HELP_WORDS.sections, [id]: section },
})

test('the shipped words say something about all there is help about', () => {
  const items = itemsOf(buildHelpPages())
  const ids = items.map(({ id }) => id)
  // Flags are looked up by an entry's id, so a flagged id without an entry would have no effect,
  // for instance after a term was reworded.
  expect(flaggedHelpItemIds().filter((id) => !ids.includes(id))).toEqual([])
  expect(items.filter(({ term, text }) => !term || !text)).toEqual([])
  // None of them is a place that nothing leads to, but for the one whose screen is gone.
  const shown = ['notebook', 'settings', 'setup'].flatMap(helpPageSectionIds)
  expect(Object.keys(HELP_WORDS.sections).filter((id) => !shown.includes(id))).toEqual(['settings-offers'])
  expect(helpPageSectionIds('offers')).toEqual([])
})

test('words that lack a page or a section are refused by its name', () => {
  // The pages are built in order and a page's own words are fetched before its sections', so the
  // first missing one is named.
  expect(() => buildHelpPages({ ...HELP_WORDS, pages: {} })).toThrow(
    'help.json has no words for page notebook',
  )
  expect(() => buildHelpPages({ ...HELP_WORDS, sections: {} })).toThrow(
    'help.json has no words for section notebook-top-bar',
  )
})

test('each edition has its own entries, and what is switched off has none', () => {
  const music = itemsOf(helpPages()).map(({ id }) => id)
  const work = itemsOf(helpPages(DEFAULT_HELP_NAMES, { lyrics: false })).map(({ id }) => id)
  expect(music).toContain('notebook-track/record-a-take')
  expect(music).not.toContain('notebook-track/record-more')
  expect(work).toContain('notebook-track/record-more')
  expect(work).not.toContain('notebook-track/record-a-take')
  expect(work).not.toContain('notebook-top-bar/tuner')
  expect(music).not.toContain('settings-sync/sync-with-iphone')
  // Lookup and search both work on what `helpPages` returns, so an entry dropped there can't be
  // reached either way.
  expect(findHelpEntry(helpPages(), 'settings-advanced/whisper-model')).toBeNull()
  expect(searchHelp(helpPages(), 'whisper', 'settings')).toEqual([])
})

test.each([true, false])('every entry is found by its own name (about lyrics: %s)', (lyrics) => {
  const pages = helpPages(DEFAULT_HELP_NAMES, { lyrics })
  // The term is searched without its style marks, as a reader would type it. Other entries may be
  // found too; only its own has to be among them.
  const lost = itemsOf(pages).filter(
    ({ id, term }) =>
      !itemsOf(searchHelp(pages, helpPlainText(term), 'setup')).some((item) => item.id === id),
  )
  expect(lost).toEqual([])
})

test('names stand in the texts as the user typed them', () => {
  // `{others}` is no known name and stays as written. The empty key makes the id come from the
  // term.
  const words = withSection('notebook-list', {
    heading: '{main}',
    body: ['{keepers}, not {others}'],
    items: { '': { term: 'On **{maybe}**…', text: '', more: ['{maybe}'] } },
  })
  // Each name holds something that could be taken for syntax: style marks, `$&` of a text
  // replacement, a placeholder, a tag. All must come out as typed, and `{maybe}` inside another
  // name must not be filled in.
  const names = { main: 'Songs', keepers: '*Gold* $& {maybe}', maybe: '<u>later' }
  const section = findHelpEntry(helpPages(names, { words }), 'notebook-list')?.section
  expect(section?.heading).toBe('Songs')
  expect(section?.body?.map(helpPlainText)).toEqual(['*Gold* $& {maybe}, not {others}'])
  const [item] = section?.items ?? []
  // The id is made before names are filled in, so it stays the same whatever the user calls
  // things.
  expect(item?.id).toBe('notebook-list/on-maybe')
  expect(helpPlainText(item?.term ?? '')).toBe('On <u>later…')
  expect(item?.more?.map(helpPlainText)).toEqual(['<u>later'])
})

test('a page shows the tab or the step on screen, and all of itself where it has nothing about that', () => {
  const settings = pageOf(helpPages(), 'settings')
  const setup = pageOf(helpPages(), 'setup')
  expect(helpForSettingsTab(settings, 'general')).toMatchObject({
    title: 'Settings › General',
    sections: [{ id: 'settings-general' }],
  })
  // With no section for the tab, the very same page object comes back, not a copy.
  expect(helpForSettingsTab(settings, 'advanced')).toBe(settings)
  expect(helpForFirstUseStep(setup, 'welcome').title).toBe('Setup')
  expect(helpForFirstUseStep(setup, 'voiceMemos').title).toBe('Setup › Voice Memos')
  expect(helpPagesInReach([settings, setup], false)).toEqual([settings])
})

test.each([
  ['Sun or moon', 'sun-or-moon'],
  ['Start over…', 'start-over'],
  ['Help icon ?', 'help-icon'],
  ['…', ''],
])('the entry “%s” has the key “%s”', (term, key) => {
  // Each run of other characters becomes one hyphen, and one at either end is cut off, so a lone
  // "…" leaves an empty key.
  expect(helpItemId('notebook-top-bar', term)).toBe(`notebook-top-bar/${key}`)
})

const SEARCHED: HelpPage[] = [
  {
    id: 'notebook',
    title: 'Pellucrane',
    intro: 'Nothing here is found',
    sections: [
      {
        id: 'sorting',
        heading: 'Sorting **ideas**',
        body: ['First.'],
        items: [{ id: 'sorting/a', term: 'A', text: 'b' }],
      },
      {
        id: 'buttons',
        heading: 'Buttons',
        body: ['Press one.', 'Or none.'],
        items: [
          { id: 'buttons/hold', term: 'Hold', text: 'For **keep**ing it.', more: ['Later'] },
          { id: 'buttons/keep', term: 'Keep', text: 'The heart.' },
        ],
      },
    ],
  },
  {
    id: 'settings',
    title: 'Settings',
    intro: '',
    sections: [{ id: 'general', heading: 'Press', body: ['Any key'] }],
  },
]

// All words must occur, in any order and case, and also inside styled text. A matching heading
// brings its whole section. Neither `more` nor a page's intro is searched, and blanks find
// nothing.
test.each([
  ['KEEP  hold', ['buttons/hold']],
  ['ideas sorting', ['First.', 'sorting/a']],
  ['press', ['Any key', 'Press one.']],
  ['later', []],
  ['found', []],
  ['  ', []],
])('a search for “%s” finds %j', (query, expected) => {
  // Paragraphs and ids go into one list, so the order counts too: for "press" the settings come
  // first, being the view passed in.
  const found = searchHelp(SEARCHED, query, 'settings').flatMap(({ sections }) =>
    sections.flatMap(({ body = [], items = [] }) => [...body, ...items.map(({ id }) => id)]),
  )
  expect(found).toEqual(expected)
})

test('what was searched for is marked across styles, the earliest and longest first', () => {
  // "keep" and "keeper" begin at the same place and the longer wins, split in two runs where the
  // bold ends. "(1)" is taken literally, not as a pattern.
  expect(foundRuns('A **keep**er (1) keeps', ['keep', 'keeper', '(1)'])).toEqual([
    { text: 'A ' },
    { text: 'keep', bold: true, found: true },
    { text: 'er', found: true },
    { text: ' ' },
    { text: '(1)', found: true },
    { text: ' ' },
    { text: 'keep', found: true },
    { text: 's' },
  ])
})

test('one string is read and replaced by its address', () => {
  const address = helpAddress.body('notebook-list', 0)
  const [before] = HELP_WORDS.sections['notebook-list']?.body ?? []
  expect(helpText(HELP_WORDS, address)).toBe(before)
  const changed = withHelpText(HELP_WORDS, address, 'New')
  expect(changed && helpText(changed, address)).toBe('New')
  // The change is made in a copy; the words passed in keep their text.
  expect(helpText(HELP_WORDS, address)).toBe(before)
  expect(helpText(HELP_WORDS, helpAddress.term('notebook-track/waveform'))).toBe('Waveform')
  // Only an existing string can be replaced: not a whole page, an array's length, a single
  // character, a paragraph past the end, or something every object inherits.
  const wrong = ['pages/notebook', 'sections/notebook-list/body/length', 'pages/notebook/title/0']
  for (const none of [...wrong, helpAddress.body('notebook-list', 1), 'pages/constructor/name']) {
    expect(withHelpText(HELP_WORDS, none, 'New')).toBeNull()
  }
})
