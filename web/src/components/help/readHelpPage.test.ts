/*
 * Tests reading an edited help page back into words, mostly against one small set that is written
 * awkwardly on purpose. Blocks made from those words are changed, read by readHelpPage together
 * with the blocks they were opened as, and either merged into all words by withHelpPage or
 * compared with an expected error. The point throughout is that stored text which wasn't edited
 * comes back character for character, although its blocks alone would read differently. The last
 * test takes the built-in help instead and reads it with nothing to compare to.
 */
import { expect, test } from 'vitest'
import type { HelpWords } from '#shared/helpWords.ts'
import { HELP_WORDS } from '../../data/help.ts'
import { SHAPES } from '../../data/helpShape.ts'
import { helpRuns } from '../../data/inlineMarks.ts'
import { type HelpPageBlock, type HelpPagePart, helpPageBlocks } from './helpPageBlocks.ts'
import { readHelpPage, withHelpPage } from './readHelpPage.ts'

/**
 * The order counts: readBlocks expects the headings to carry these ids in just this sequence.
 */
const PART: HelpPagePart = { sections: ['one', 'two'], intro: true }

/** Written in every way that reads back otherwise than it's stored. */
const WORDS: HelpWords = {
  pages: { notebook: { title: ' The **whole** ', intro: 'First.\n\n \n\nSecond, \\n and **open. ' } },
  sections: {
    one: {
      heading: '****One',
      body: ['  ', 'Alone', 'a\n\nb ', 'c\u200bd', '**two\nlines**'],
      items: {
        constructor: { term: 'Constructor ', text: ' x', more: ['y\n\nz'] },
        empty: { term: 'Empty', text: '' },
      },
    },
    two: {
      heading: 'Two',
      items: { '2024': { term: 'Year', text: 'w' }, later: { term: 'Later', text: 'v' } },
    },
  },
}

/**
 * The id is left out unless given, as for a block typed new. A term without one gets its key from
 * its text, and a heading without one is refused.
 */
const block = (kind: HelpPageBlock['kind'], text: string, id?: string): HelpPageBlock => ({
  kind,
  runs: helpRuns(text),
  ...(id !== undefined && { id }),
})
const opened = () => helpPageBlocks(WORDS, 'notebook', PART)
/**
 * The opened blocks are made with the same part as the reading. With another part they would
 * themselves read as an error, and no stored words could be put back.
 */
const read = (blocks: readonly HelpPageBlock[], part = PART) =>
  readHelpPage(blocks, 'notebook', { words: WORDS, blocks: helpPageBlocks(WORDS, 'notebook', part) }, part)

/** All words after such an edit. */
function afterEdit(edit: (blocks: HelpPageBlock[]) => HelpPageBlock[]) {
  const result = read(edit(opened()))
  if ('error' in result) throw new Error(result.error)
  // Merging into all words lets a test also notice a change to something outside the edited block.
  return withHelpPage(WORDS, 'notebook', result.words)
}
const textOf = ({ runs }: HelpPageBlock) => runs.map(({ text }) => text).join('')
/**
 * Finds a block by its trimmed text without marks and puts any number of others in its place. It
 * throws when there is none, so a test can't pass with its edit left out.
 */
const instead =
  (was: string, ...news: HelpPageBlock[]) =>
  (blocks: HelpPageBlock[]) => {
    const at = blocks.findIndex((each) => textOf(each).trim() === was)
    if (at < 0) throw new Error(`No block ${was}`)
    return blocks.toSpliced(at, 1, ...news)
  }

test('an edit changes nothing beside it, however that is written', () => {
  const edited = afterEdit(instead('Alone', block('paragraph', 'Together')))
  // A copy, since the expected body is written into it and WORDS is shared by the other tests.
  const expected = structuredClone(WORDS)
  // Blank text makes no paragraph, so it goes with the edit of its neighbours.
  if (expected.sections.one)
    expected.sections.one.body = ['Together', 'a\n\nb ', 'c\u200bd', '**two\nlines**']
  // Compared as strings, so that the order of the keys counts too.
  expect(JSON.stringify(edited)).toBe(JSON.stringify(expected))

  // The entry now reads as new, *newer*, y, z. The first two match nothing stored, while y and z
  // together match the parts of one stored text, which returns as a single text with its blank
  // line.
  const reworded = afterEdit(instead('x', block('paragraph', 'new'), block('paragraph', '*newer*')))
  expect(reworded.sections.one?.items?.constructor).toEqual({
    term: 'Constructor ',
    text: 'new',
    more: ['*newer*', 'y\n\nz'],
  })
  // The change to an entry makes the whole section differ, so its body goes through keepTexts as
  // well. Only the blank first text is lost there, having no parts to match.
  expect(reworded.sections.one?.body).toEqual(WORDS.sections.one?.body?.slice(1))
})

test('entries may be moved, and one typed new has a key from its term', () => {
  // The last two blocks are the entry “Later” and its text, so the first new entries land before
  // it. “Later still” repeats the id of that entry, as when one is split in two; the first keeps
  // the key and the second gets one from its own term.
  const edited = afterEdit((blocks) => [
    ...blocks.slice(0, -2),
    block('term', 'Record a Take'),
    block('term', '2025'),
    block('paragraph', 'Soon'),
    ...blocks.slice(-2),
    block('term', 'Later still', 'later'),
  ])
  // Entries are compared as a list because toEqual ignores the order of keys in an object. Without
  // its n, the key 2025 would move up to stand right after 2024.
  expect(Object.entries(edited.sections.two?.items ?? {})).toEqual([
    ['2024', { term: 'Year', text: 'w' }],
    ['record-a-take', { term: 'Record a Take', text: '' }],
    ['n2025', { term: '2025', text: 'Soon' }],
    ['later', { term: 'Later', text: 'v' }],
    ['later-still', { term: 'Later still', text: '' }],
  ])
})

/**
 * The title has to be the first block that isn't a blank paragraph, or every case would end with
 * that error.
 */
const alone = (...blocks: HelpPageBlock[]) => [block('title', 'T'), ...blocks]
const ONE = block('heading', 'One', 'one')
const TWO = block('heading', 'Two', 'two')
const NOT_A_SECTION = 'isn’t where a section of this page is: sections can’t be added, moved or removed here.'

// Reading stops at the first thing wrong, so each case has one mistake. Section names in the
// messages come from the stored headings, but a misplaced heading is named by its own text.
test.each<[string, HelpPageBlock[]]>([
  ['The page starts with its title.', [block('paragraph', 'a'), ...alone(ONE, TWO)]],
  ['Only one title: “U”.', alone(ONE, TWO, block('title', ' U '))],
  [`“Two” ${NOT_A_SECTION}`, alone(TWO, ONE)],
  [`“New” ${NOT_A_SECTION}`, alone(ONE, TWO, block('heading', 'New'))],
  ['“a” comes before the first section.', alone(block('term', 'a'), ONE, TWO)],
  ['An entry in “Two” has no term.', alone(ONE, TWO, block('term', ' '))],
  ['“…” needs a letter or a number to make its id from.', alone(ONE, TWO, block('term', '…'))],
  ['“a” needs a letter or a number to make its id from.', alone(ONE, TWO, block('term', 'a', '__proto__'))],
  ['Two entries in “Two” are both “A b”.', alone(ONE, TWO, block('term', 'a b'), block('term', 'A b'))],
  ['The section “Two” is missing: sections can’t be removed here.', alone(ONE)],
])('%s', (error, blocks) => {
  expect(read(blocks)).toEqual({ error })
})

test('what stands before a step of setup is refused where the introduction doesn’t show', () => {
  const part = { sections: ['two'], intro: false }
  // The blank paragraph is dropped before anything is checked, so the error names “Hello”.
  const blocks = alone(block('paragraph', '\n '), block('paragraph', 'Hello'), TWO)
  expect(read(blocks, part)).toEqual({
    error: '“Hello” comes before the section: the page’s introduction is edited where it shows.',
  })
  expect(read(blocks, { ...part, intro: true })).toMatchObject({ words: { intro: 'Hello' } })
})

test('words that couldn’t be saved as they are can be put right, without the rest of the page', () => {
  const words: HelpWords = {
    ...WORDS,
    sections: { two: { heading: 'Two', items: { later: { term: '', text: 'v' } } } },
  }
  const part = { sections: ['two'], intro: false }
  const blocks = helpPageBlocks(words, 'notebook', part)
  // These blocks have the empty term too, so reading them as the opened page fails and there is
  // nothing to compare an edit with.
  const before = { words, blocks }
  expect(readHelpPage(blocks, 'notebook', before, part)).toEqual({ error: 'An entry in “Two” has no term.' })
  // Only the runs change. The id stays, and with it the key “later”.
  const mended = blocks.map((each) => (each.kind === 'term' ? { ...each, runs: helpRuns('Later') } : each))
  // The introduction isn't among the blocks of this part, so it has to come from the stored words;
  // taken from the reading it would be saved as empty.
  expect(readHelpPage(mended, 'notebook', before, part)).toMatchObject({
    words: {
      intro: WORDS.pages.notebook?.intro,
      sections: [{ words: { items: { later: { term: 'Later' } } } }],
    },
  })
})

test('a page or a section that there are no words for is named', () => {
  // The calls are wrapped in functions so that expect can catch what they throw.
  expect(() => helpPageBlocks(WORDS, 'settings', PART)).toThrow('help.json has no page settings')
  expect(() => helpPageBlocks(WORDS, 'notebook', { sections: ['x'], intro: true })).toThrow(
    'help.json has no section x',
  )
})

test('each page of the built-in help can be edited', () => {
  for (const { id, sections } of SHAPES) {
    const blocks = helpPageBlocks(HELP_WORDS, id)
    // Without the opened page nothing stored is put back, so the built-in words must survive the
    // way to blocks and back by themselves.
    const result = readHelpPage(blocks, id)
    expect(result).toEqual({
      words: {
        ...HELP_WORDS.pages[id],
        sections: sections.map((section) => ({ id: section.id, words: HELP_WORDS.sections[section.id] })),
      },
    })
  }
})
