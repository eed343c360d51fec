/*
 * Runs the two writers of help words against a temporary copy of the bundled help file, so the
 * bundled one is only read. `file` is shared by the tests and points at a new copy before each of
 * them. The section ids and the entry key are taken from the shipped words while the module loads,
 * because the test.each tables use them before any hook has run. A refused write has to leave the
 * file's text exactly as it was.
 */
import { cpSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { bundledHelpWordsPath, readHelpWords } from '../help/bundledHelp.ts'
import type { HelpSection } from '../shared/helpWords.ts'
import { writeHelpPage, writeHelpText } from './helpWords.ts'

let file: string
const bytes = () => readFileSync(file, 'utf8')

// Vitest runs the function returned here after the test, so each folder goes away with its own
// test.
beforeEach(() => {
  const folder = makeTempFolder('pellucrane-help-words-')
  file = join(folder, 'help.json')
  cpSync(bundledHelpWordsPath(), file)
  return () => removeFolder(folder)
})

const shipped = readHelpWords()
/**
 * An empty list is truthy too, so the tests also count on this section having a first paragraph at
 * body/0.
 */
const [withBody = ''] = Object.entries(shipped.sections).find(([, { body }]) => body) ?? []
const [withItems = '', { items = {} } = {}] =
  Object.entries(shipped.sections).find(([, section]) => section.items) ?? []
const [item = ''] = Object.keys(items)

test('a text is replaced where it stands, and comes back as it was typed', () => {
  const typed = ' **a*  <u>\r\n\u2028{main} "\\" \ud83c\udfb8 \ud800 \u0000 __proto__'
  const before = bytes().split('\n')
  expect(writeHelpText(`sections/${withBody}/body/0`, typed, file)).toBe(true)
  expect(readHelpWords(file).sections[withBody]?.body?.[0]).toBe(typed)
  const after = bytes().split('\n')
  // Lines are compared by position, so an added line would also make the ones after it differ.
  expect(after.filter((line, at) => line !== before[at])).toHaveLength(1)
  // Empty is still a text: the writer refuses an address where no string stands, not an empty
  // replacement.
  expect(writeHelpText(`sections/${withItems}/items/${item}/term`, '', file)).toBe(true)
})

// Several of these would reach a string if looked up carelessly: title/0 is a character of the
// title, pages/constructor/name would be the inherited "Object", and 0x0 turns into index 0 when
// read as a number. The others end at an object, a list, a number or nothing.
test.each([
  '',
  'pages/notebook',
  'pages/notebook/title/0',
  'pages/notebook/subtitle',
  'pages/constructor/name',
  'pages/__proto__/title',
  `sections/${withBody}/body`,
  `sections/${withBody}/body/99`,
  `sections/${withBody}/body/-1`,
  `sections/${withBody}/body/0x0`,
  `sections/${withBody}/body/length`,
])('no text stands at "%s", so nothing is written', (address) => {
  const before = bytes()
  expect(writeHelpText(address, 'New', file)).toBe(false)
  expect(bytes()).toBe(before)
})

const page = (...sections: unknown[]) => ({ title: 'New', intro: '', sections })
const wordsOf = (words: unknown) => page({ id: withItems, words })
const asExpected = `The words of section ${withItems} are not as expected`

// Each row holds what is wrong, the page id, what is sent and the exact answer. `constructor` and
// `toString` exist on every plain object by inheritance, so they are refused only because the
// writer asks for own keys.
test.each([
  ['an unknown page', 'constructor', page(), 'No help page constructor'],
  ['no page', 'notebook', undefined, 'A page needs a title and an intro'],
  ['no intro', 'notebook', { title: 'New', sections: [] }, 'A page needs a title and an intro'],
  ['no sections', 'notebook', { title: 'New', intro: '' }, 'A page needs its sections'],
  ['a section without its id', 'notebook', page({ words: { heading: '' } }), 'A section needs its id'],
  ['an unknown section', 'notebook', page({ id: 'toString', words: {} }), 'No help section toString'],
  ['a section without a heading', 'notebook', wordsOf({ body: [] }), asExpected],
  ['a paragraph that is no text', 'notebook', wordsOf({ heading: '', body: ['One', 2] }), asExpected],
  ['a list of entries', 'notebook', wordsOf({ heading: '', items: [] }), asExpected],
  ['an entry without its text', 'notebook', wordsOf({ heading: '', items: { a: { term: '' } } }), asExpected],
  [
    'an entry that nothing could point at',
    'notebook',
    wordsOf({ heading: '', items: { 'a/b': { term: '', text: '' } } }),
    asExpected,
  ],
])('a page with %s is refused whole', (_what, pageId, sent, problem) => {
  const before = bytes()
  // A good section goes ahead of the faulty one. A writer that stored sections while still
  // checking them would have changed this one before it refused.
  const sections = [{ id: withBody, words: { heading: 'New' } }]
  const valid = sent && 'sections' in sent ? { ...sent, sections: [...sections, ...sent.sections] } : sent
  expect(writeHelpPage(pageId, valid, file)).toBe(problem)
  expect(bytes()).toBe(before)
})

test('a page is stored without what is empty or foreign, and unchanged words leave the file as it was', () => {
  const before = bytes()
  const sections = Object.entries(shipped.sections).map(([id, words]) => ({ id, words }))
  expect(writeHelpPage('notebook', { ...shipped.pages.notebook, sections }, file)).toBeNull()
  expect(bytes()).toBe(before)

  // Keys are out of order, two lists are empty, and `id` and `tab` don't belong. An entry named
  // `constructor` must still be stored like any other.
  const words = {
    items: {
      b: { more: [], text: 'Text', term: 'B', id: 1 },
      constructor: { text: 'Text', term: 'A', more: ['More'] },
    },
    body: [],
    heading: 'New',
    tab: 'general',
  }
  expect(writeHelpPage('notebook', wordsOf(words), file)).toBeNull()
  const stored: HelpSection = {
    heading: 'New',
    items: { b: { term: 'B', text: 'Text' }, constructor: { term: 'A', text: 'Text', more: ['More'] } },
  }
  const now = readHelpWords(file)
  // toEqual ignores the order of keys, so the order is checked on the JSON text: heading before
  // items, term before text.
  expect(JSON.stringify(now.sections[withItems])).toBe(JSON.stringify(stored))
  expect(now).toEqual({
    pages: { ...shipped.pages, notebook: { title: 'New', intro: '' } },
    sections: { ...shipped.sections, [withItems]: stored },
  })
})
