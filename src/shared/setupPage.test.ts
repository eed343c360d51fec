/*
 * Parses small pages of setup markup and compares the blocks that come out, which pins what a line
 * does to the block before it and to the space above the next. One helper puts a title on top, so
 * that most cases hold body lines alone. Another builds the paragraphs they expect.
 */
import { expect, test } from 'vitest'
import { parseWelcomePage, type SetupPageBlock, welcomePageTitle } from './setupPage.ts'

const blocksOf = (...lines: string[]) => parseWelcomePage(['Title', ...lines].join('\n')).blocks
const paragraph = (line: string, gap?: number): SetupPageBlock => ({
  kind: 'paragraph',
  lines: [line],
  ...(gap && { gap }),
})

test('the first line is the title, also an empty one', () => {
  expect(parseWelcomePage(' Ready \r\nor not\rhere')).toEqual({
    title: 'Ready',
    blocks: [{ kind: 'paragraph', lines: ['or not', 'here'] }],
  })
  expect(parseWelcomePage('\nwords')).toEqual({ title: '', blocks: [paragraph('words')] })
  expect(parseWelcomePage('Ready').blocks).toEqual([])
  expect(welcomePageTitle('Ready\r\nor not')).toBe('Ready')
})

// Of the blank lines above a block, the first is free: two above `a` give a gap of 1, three above
// `b` a gap of 2. Those at the end have no block to belong to and vanish.
test.each<[string, string[], SetupPageBlock[]]>([
  ['one blank line is the ordinary space', ['', 'a', '', 'b'], [paragraph('a'), paragraph('b')]],
  ['a further one is a gap', ['', '', 'a', '', '', '', 'b', '', ''], [paragraph('a', 1), paragraph('b', 2)]],
  [
    'a list keeps what leads into it and what goes on under a bullet',
    ['lead', '- one', '-  two', 'more'],
    [{ kind: 'list', lead: ['lead'], items: [['one'], [' two', 'more']] }],
  ],
  [
    'headings part what stands around them',
    ['a', '##  Now ', 'b', '## '],
    [paragraph('a'), { kind: 'heading', text: 'Now' }, paragraph('b'), { kind: 'heading', text: '' }],
  ],
  [
    'what is almost markup is text',
    ['##', '##Now', ' - one', '-one', '[[Terms]]', ' [[terms]]', ':::Ask', '::: ask', ':::ask me'],
    [
      {
        kind: 'paragraph',
        lines: ['##', '##Now', ' - one', '-one', '[[Terms]]', ' [[terms]]', ':::Ask', '::: ask', ':::ask me'],
      },
    ],
  ],
])('%s', (_rule, lines, blocks) => {
  expect(blocksOf(...lines)).toEqual(blocks)
})

test('a control takes the lines straight under it as its words', () => {
  // Under a control even a bullet is plain words, until a blank line ends them.
  expect(blocksOf('[[terms]]  I agree ', '- to all', 'of it', '', 'b', '[[profile]]', '## Now')).toEqual([
    { kind: 'marker', name: 'terms', lines: ['I agree', '- to all', 'of it'] },
    paragraph('b'),
    { kind: 'marker', name: 'profile' },
    { kind: 'heading', text: 'Now' },
  ])
  expect(blocksOf('[[one]]', 'words', '[[two]]', ':::', 'text')).toEqual([
    { kind: 'marker', name: 'one', lines: ['words'] },
    { kind: 'marker', name: 'two' },
    paragraph('text'),
  ])
})

test('fences stand side by side, never within one another, and may stay open', () => {
  // Opening `blocked` ends `ask`, so the second `:::` closes nothing. It still parts `c` from `d`.
  expect(blocksOf(':::ask', 'a', ':::blocked ', 'b', ':::', 'c', ':::', 'd', ':::ask', 'e')).toEqual([
    { kind: 'fenced', name: 'ask', blocks: [paragraph('a')] },
    { kind: 'fenced', name: 'blocked', blocks: [paragraph('b')] },
    paragraph('c'),
    paragraph('d'),
    { kind: 'fenced', name: 'ask', blocks: [paragraph('e')] },
  ])
})

test('blank lines around a fence count once, by the longest stretch', () => {
  // Two blank lines before the fence and one inside: the longer stretch counts, less the free one,
  // so `b` gets 1.
  expect(blocksOf('a', '', '', ':::ask', '', 'b')).toEqual([
    paragraph('a'),
    { kind: 'fenced', name: 'ask', blocks: [paragraph('b', 1)] },
  ])
  // An empty fence passes the three blank lines above it on to `a`, as a gap of 2.
  expect(blocksOf('', '', '', ':::ask', ':::', 'a')).toEqual([
    { kind: 'fenced', name: 'ask', blocks: [] },
    paragraph('a', 2),
  ])
})
