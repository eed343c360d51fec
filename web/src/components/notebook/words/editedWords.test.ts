import { expect, test } from 'vitest'
import type { WordsView } from '../../../data/edition.ts'
import { editorSeed } from '../../../data/transcriptEdit.ts'
import { holdAll, isChanged, segmentsOf } from './editedWords.ts'

const KNOWN = [
  { t: 0, text: 'The ferry leaves at nine', chords: 'C' },
  {
    t: 4,
    text: 'and I am on the quay',
    chords: 'G',
    chordMarks: [{ start: 0, end: 1, style: 'regular' as const }],
  },
  { t: 8, text: 'without me it sails', chords: 'Am' },
  { t: 12, text: 'over the sea' },
  { t: 16, text: 'the ferry leaves at nine', chords: 'F' },
]

function edited(lines: string[], view: WordsView = 'text') {
  const opened = editorSeed(KNOWN, true)
  const typed = { ...opened, lines, lineMarks: [] }
  return { view, known: KNOWN, opened, typed }
}

const [FERRY = '', QUAY = '', SAILS = '', SEA = '', AGAIN = ''] = KNOWN.map(({ text }) => text)

test.each<[string, string[], string[]]>([
  ['a line added at the top', ['Verse', FERRY, QUAY, SAILS, SEA, AGAIN], ['-', 'C', 'G', 'Am', '-', 'F']],
  ['a line deleted', [FERRY, SAILS, SEA, AGAIN], ['C', 'Am', '-', 'F']],
  ['a blank line', [FERRY, '', ' ', QUAY, SAILS, SEA, AGAIN], ['C', 'G', 'Am', '-', 'F']],
  ['a line rewritten', [FERRY, 'Waiting here', SAILS, SEA, AGAIN], ['C', 'G', 'Am', '-', 'F']],
  ['two for one', [FERRY, 'Waiting here', 'so long', SAILS], ['C', 'G', '-', 'Am']],
  [
    'lines joined',
    [FERRY, `${QUAY} ${SAILS}`, `${SEA}, ${AGAIN}`],
    ['C', `${'G'.padEnd(QUAY.length + 1)}Am`, `${' '.repeat(SEA.length + 2)}F`],
  ],
  [
    'lines joined and rewritten',
    [FERRY, `${QUAY} without you it sails`, SEA, AGAIN],
    ['C', `${'G'.padEnd(QUAY.length)}Am`, '-', 'F'],
  ],
  ['all rewritten', ['One', 'two'], ['C', 'G']],
  [
    'a line moved and rewritten',
    ['Without you it sails', FERRY, QUAY, SEA, AGAIN],
    ['Am', 'C', 'G', '-', 'F'],
  ],
  ['lines moved', [SAILS, SEA, FERRY, QUAY, AGAIN], ['Am', '-', 'C', 'G', 'F']],
])('chords stay over their words in the text view: %s', (_what, lines, chords) => {
  const written = segmentsOf(edited(lines)).filter(({ text }) => text)
  expect(written.map((segment) => segment.chords ?? '-')).toEqual(chords)
})

test('a line without any words, as of a solo, keeps its chords when another comes before it', () => {
  const known = [
    { t: 0, text: FERRY },
    { t: 4, text: '♪', chords: 'Am  F' },
  ]
  const opened = editorSeed(known, true)
  const typed = { ...opened, lines: [FERRY, 'and a new line', '♪'] }
  expect(segmentsOf({ view: 'text', known, opened, typed }).map(({ chords }) => chords)).toEqual([
    undefined,
    undefined,
    'Am  F',
  ])
})

test('chords over no words stay between their lines in the text view, and go when all words do', () => {
  const intro = { t: 0, text: '', chords: 'Am  F' }
  const solo = { t: 8, text: '', chords: 'Dm  G' }
  const gap = { t: 0, text: '' }
  const known = [intro, gap, ...KNOWN.slice(0, 3), solo, ...KNOWN.slice(3)]
  const opened = editorSeed(known, false)
  const stored = (...lines: string[]) =>
    segmentsOf({ view: 'text', known, opened, typed: { ...opened, lines, lineMarks: [] } })
  expect(stored(...opened.lines)).toEqual(known)
  const rowsOf = (...lines: string[]) => stored(...lines).map(({ text, chords }) => chords ?? text)
  expect(rowsOf(FERRY, SAILS, SEA)).toEqual(['Am  F', 'C', 'Am', 'Dm  G', SEA])
  expect(rowsOf('', '', FERRY, '', SEA)).toEqual(['Am  F', '', 'C', 'Dm  G', SEA])
  expect(stored('', ' ', '')).toEqual([])
  // Where they can be seen, they need no words.
  const chart = { ...opened, lines: opened.lines.map(() => ''), lineMarks: [] }
  expect(segmentsOf({ view: 'chords', known, opened, typed: chart })).toHaveLength(known.length)
})

test('styles of chords go along, and in the chords view every row stays where it was typed', () => {
  expect(segmentsOf(edited([QUAY]))).toEqual([{ ...KNOWN[1], t: 0 }])
  expect(segmentsOf(edited([`${FERRY} ${QUAY}`]))).toMatchObject([
    { chordMarks: [{ start: FERRY.length + 1, end: FERRY.length + 2, style: 'regular' }] },
  ])
  expect(segmentsOf(edited([QUAY], 'chords'))).toMatchObject([{ text: QUAY, chords: 'C' }])
})

test('only what would be stored is a change', () => {
  const { lines } = editorSeed(KNOWN, true)
  expect(isChanged(edited([...lines, '', ' ']))).toBe(false)
  expect(isChanged(edited(lines.slice(1)))).toBe(true)
  const chords = { ...edited(lines, 'chords') }
  chords.typed.chords = ['C', 'G', 'Am', 'D', 'F']
  expect(isChanged(chords)).toBe(true)
})

test.each<[string, string[], boolean]>([
  ['as they were a moment before', [FERRY, QUAY, 'without'], true],
  ['with a line begun', [FERRY, QUAY, ''], true],
  ['with a line of its own', [FERRY, 'and I stay', QUAY], false],
  ['in another order', [QUAY, FERRY], false],
])('words typed %s', (_, lines, areHeld) => {
  expect(holdAll(KNOWN, segmentsOf(edited(lines)))).toBe(areHeld)
})

test('chords that were only typed are not held by the words under them', () => {
  const [first = { t: 0, text: '' }] = KNOWN
  expect(holdAll(KNOWN, [{ ...first, chords: 'C  Em' }])).toBe(false)
})
