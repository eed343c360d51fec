/*
 * Checks which edits of setup's texts are accepted and with which exact sentence the others are
 * refused. An edit is a function that gets the shipped text, so the tables needn't repeat whole
 * pages; problemOf looks the text up, edits it and asks setupTextProblem. Many edits replace a
 * piece of the shipped words, so rewording those can turn an edit into one that changes nothing,
 * and its row then fails for want of a refusal.
 */
import { expect, test } from 'vitest'
import type { SetupWords } from '../shared/setupEditing.ts'
import { findSetupText, SETUP_EDITABLE_KEYS, setupTextProblem } from './setupChecks.ts'
import { readSetupWords } from './setupWords.ts'

/**
 * Shared by all tests here, so nothing may change it in place.
 */
const SHIPPED = readSetupWords()

/** What is wrong with a text of setup after an edit. */
function problemOf(address: string, edit: (text: string) => string, shipped: SetupWords = SHIPPED) {
  const [section = '', key = ''] = address.split('/')
  // Where no text is found the edit gets an empty one, which leaves the refusal to
  // setupTextProblem instead of failing here.
  return setupTextProblem(shipped, section, key, edit(findSetupText(shipped, section, key) ?? ''))
}

/** The shipped words with one text changed. */
function shipping(section: string, key: string, edit: (text: string) => string) {
  // A deep copy, since setting a text on SHIPPED itself would reach the other tests.
  const words = structuredClone(SHIPPED)
  const texts = words.sections[section] ?? {}
  texts[key] = edit(texts[key] ?? '')
  return words
}

// Windows line ends count as the same text here. The address stands in both compared lists so that
// a failure names the text it is about.
test('every text that can be edited may stay as it is, and end its lines as other systems do', () => {
  for (const address of SETUP_EDITABLE_KEYS) {
    expect([address, problemOf(address, (text) => text)]).toEqual([address, null])
    expect([address, problemOf(address, (text) => text.replaceAll('\n', '\r\n'))]).toEqual([address, null])
  }
})

// In the voiceMemos edit the s flag lets the dot cross lines, so everything from :::ask up to the
// control is swapped with it and [[access]] lands above the blocks. The models edit has no such
// flag and drops only the rest of the [[usage]] line. padEnd fills a text up to exactly the limit,
// which is still allowed; one character more is refused in the next table.
test.each<[address: string, what: string, edit: (text: string) => string]>([
  [
    'voiceMemos/page',
    'a control above all states',
    (text) => text.replace(/(:::ask.*)(\[\[access\]\]\n)/s, '$2$1'),
  ],
  ['models/page', 'a control without its label', (text) => text.replace(/(\[\[usage\]\]).*/, '$1')],
  [
    'name/page',
    'words under a control',
    (text) => text.replace('[[profile]]', '[[profile]] Who are **you?\n- A <U>list</U>'),
  ],
  ['ready/page', 'marks without a partner', (text) => `${text}\n\n*One **two </u> a < b, 1<2`],
  ['ready/tips', '4000 characters', (text) => text.padEnd(4000, '.')],
  ['welcome/page', '8000 characters', (text) => text.padEnd(8000, '.')],
])('%s takes %s', (address, _what, edit) => {
  expect(problemOf(address, edit)).toBeNull()
})

/**
 * For pages only; the tips card has a lower limit and its own sentence.
 */
const LONG = 'It can’t be longer than 8000 characters'
const NO_TITLE = 'The first line is the page’s title, and it’s empty'

// The first rows follow the order in setupTextProblem: an unknown section is refused before any
// lookup, ready/constructor has no text, and ready/notNow has one that isn't open for editing. An
// edit may break several rules, and the expected sentence is the one that is reported first. In
// the row where :::blocked stays open, the lookahead picks the last ::: line, the one with no
// other ::: after it.
test.each<[address: string, edit: (text: string) => string, problem: string]>([
  ['show/heading', (text) => text, 'Setup’s show words can’t be edited yet'],
  ['constructor/name', (text) => text, 'Setup’s constructor words can’t be edited yet'],
  ['ready/constructor', (text) => text, 'No setup words at ready/constructor'],
  ['ready/notNow', (text) => text, 'Setup’s ready/notNow can’t be edited yet'],
  ['notes/page', () => ' \n ', 'It can’t be empty'],

  ['ready/tips', (text) => `\n${text}`, 'The first line is the card’s heading, and it’s empty'],
  ['ready/tips', (text) => text.padEnd(4001, '.'), 'It can’t be longer than 4000 characters'],
  ['ready/tips', (text) => `${text} {n}`, 'It can’t have {placeholders}'],
  ['ready/tips', (text) => `${text} [here]`, 'Keep its 0 links in [brackets]'],
  ['ready/tips', (text) => `${text} <B>now</B>`, 'Only bold, italic and underline'],

  ['welcome/page', (text) => text.padEnd(8001, '.'), LONG],
  ['welcome/page', (text) => `\n${text}`, NO_TITLE],
  ['welcome/page', (text) => `${text}\n:::ask`, 'This page has no ::: blocks: take out the ::: lines'],
  ['welcome/page', (text) => `${text} {n}`, 'This page can’t have {placeholders}'],
  ['welcome/page', (text) => `${text}\n[[access]]`, 'Keep its 0 links in [brackets]'],

  ['models/page', (text) => text.padEnd(8001, '.'), LONG],
  ['models/page', (text) => `\n${text}`, NO_TITLE],
  ['models/page', (text) => `${text}\n:::`, 'This page has no offers: take out the ::: lines'],
  [
    'models/page',
    (text) => text.replace('[[models]]', ''),
    'Keep [[models]] once, on a line of its own (it’s there no times)',
  ],
  [
    'models/page',
    (text) => `${text}\n[[usage]] Again`,
    'Keep [[usage]] once, at the start of a line (it’s there 2 times)',
  ],
  [
    'models/page',
    (text) => text.replace('[[models]]', ' [[models]]'),
    '"[[models]]" isn’t a place for a control: use [[models]] or [[reports]] or [[usage]], each at the start of a line',
  ],
  ['models/page', (text) => `${text} {n}`, 'It can’t have {placeholders}'],
  ['models/page', (text) => `${text} ]`, 'Keep its 0 links in [brackets]'],

  ['notes/page', (text) => text.padEnd(8001, '.'), LONG],
  ['notes/page', (text) => `\n${text}`, NO_TITLE],
  ['notes/page', (text) => `${text}\n:::`, 'This page has no ::: blocks: take out the ::: lines'],
  [
    'name/page',
    (text) => `${text}\n[[library]]`,
    '[[library]] isn’t a place for a control on this page: use [[profile]] [[terms]]',
  ],
  [
    'name/page',
    (text) => text.replace('I agree', 'I [[profile]] agree'),
    `"[[terms]] I [[profile]] agree to the [Terms of Use] and [Privacy Policy]": a control’s [[marker]] goes at the start of its line ([[profile]] [[terms]])`,
  ],
  ['name/page', (text) => text.replace('[Terms of Use]', 'Terms of Use'), 'Keep its 2 links in [brackets]'],
  // Setup would show such a link as plain words, and its page could not be opened.
  [
    'name/page',
    (text) => text.replace('[Terms of Use]', '[Terms\nof Use]'),
    'Keep its 2 links in [brackets]',
  ],
  [
    'name/page',
    (text) => text.replace(/(\[\[terms\]\] I agree).*/, '$1\n\n[Terms of Use] and [Privacy Policy]'),
    'Keep the links in the words right after [[terms]]',
  ],
  [
    'voiceMemos/page',
    (text) => text.replace('[[access]]', '').replace(':::ask', ':::ask\n[[access]]'),
    'Keep [[access]] outside the ::: blocks',
  ],
  [
    'voiceMemos/page',
    (text) => `${text}\n[[access]]`,
    'Keep [[access]] once, at the start of a line (it’s there 2 times)',
  ],
  // A title has no place for a control, so setup could not go on.
  [
    'voiceMemos/page',
    (text) => `[[access]] ${text.replace('[[access]]', '')}`,
    'Keep [[access]] once, at the start of a line (it’s there no times)',
  ],
  [
    'voiceMemos/page',
    (text) => text.replace(':::ask', '::: ask'),
    '"::: ask" isn’t a fence here: use :::ask, :::blocked or :::',
  ],
  [
    'voiceMemos/page',
    (text) => text.replace(':::ask', ':::offer'),
    '":::offer" isn’t a fence here: use :::ask, :::blocked or :::',
  ],
  [
    'voiceMemos/page',
    (text) => text.replace(':::ask', ''),
    'A ::: closes nothing (is its :::ask or :::blocked line missing?)',
  ],
  [
    'voiceMemos/page',
    (text) => text.replace(':::\n', ''),
    ':::blocked is inside :::ask; close it with ::: first',
  ],
  ['voiceMemos/page', (text) => text.replace(/:::\n(?!.*:::)/s, ''), ':::blocked isn’t closed with :::'],
  ['voiceMemos/page', (text) => `${text}\n:::ask\n:::`, 'The page needs one :::ask … ::: block (it has 2)'],
  ['voiceMemos/page', (text) => `${text} {n}`, 'This page can’t have {placeholders}'],
])('%s, refusal %$', (address, edit, problem) => {
  // The whole sentence is compared, so changing the wording of a refusal means changing its row.
  // In the title %$ is the row's number, which tells apart rows with the same address.
  expect(problemOf(address, edit)).toBe(problem)
})

// The three kinds of text differ in how strictly they hold placeholders: tips must keep the same
// ones equally often, notes may drop some but add no unknown one, and welcome must keep each but
// may repeat it.
test('a text keeps the placeholders that the build has values for', () => {
  // {n} is there twice so that repeats count: the tips refusal lists {a} {n} {n}, while the one
  // for notes names each only once.
  const withPlaces = (text: string) => `${text} {n} {a} {n}`
  const tips = shipping('ready', 'tips', withPlaces)
  const notes = shipping('notes', 'page', withPlaces)
  const welcome = shipping('welcome', 'page', withPlaces)
  // Takes out the only {a} and leaves both {n}, so exactly one name is missing.
  const without = (text: string) => text.replace(' {a}', '')
  // {toString} is a name that plain objects inherit, so it must not pass for a known placeholder;
  // the {a} before it is fine.
  const withMore = (text: string) => `${text} {a} {toString}`
  expect(problemOf('ready/tips', without, tips)).toBe('Keep its placeholders as they are: {a} {n} {n}')
  expect(problemOf('notes/page', without, notes)).toBeNull()
  expect(problemOf('notes/page', withMore, notes)).toBe('There’s no {toString} on this page: use {a} {n}')
  expect(problemOf('welcome/page', without, welcome)).toBe('Keep {a} on this page')
  // A second {a} is accepted on the welcome page, where the tips would refuse a changed count.
  expect(problemOf('welcome/page', (text) => `${text} {a}`, welcome)).toBeNull()
})
