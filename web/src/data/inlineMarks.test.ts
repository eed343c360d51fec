/*
 * Checks that marked text is read into styled runs, written back, joined, cut and trimmed without
 * losing a character or a style. A table pins single readings, and a sweep over generated texts
 * then checks the round trips for mixtures of marks that nobody would list by hand.
 */
import { expect, test } from 'vitest'
import {
  escapeHelpInline,
  type HelpRun,
  helpInlineText,
  helpPlainText,
  helpRuns,
  joinRuns,
  normalizeHelpInline,
  splitRuns,
  trimRuns,
} from './inlineMarks.ts'

const plain = (text: string): HelpRun => ({ text })
const bold = (text: string): HelpRun => ({ text, bold: true })
const italic = (text: string): HelpRun => ({ text, italic: true })
const underlined = (text: string): HelpRun => ({ text, underline: true })

// Marks pair by style and needn't nest: in '**a*b**c*' bold ends while italic goes on, so b has
// both. A mark without a partner stays as text, like the last ** of '**a**b**c' or a second <u>
// inside an open one.
test.each<[string, HelpRun[]]>([
  ['sing **loud** and *soft*', [plain('sing '), bold('loud'), plain(' and '), italic('soft')]],
  ['***both***', [{ text: 'both', bold: true, italic: true }]],
  ['**a*b**c*', [bold('a'), { text: 'b', bold: true, italic: true }, italic('c')]],
  ['**loud', [plain('**loud')]],
  ['**a**b**c', [bold('a'), plain('b**c')]],
  ['*a*b*c', [italic('a'), plain('b*c')]],
  ['<u>never closed', [plain('<u>never closed')]],
  ['</u>a<u>b</u>', [plain('</u>a'), underlined('b')]],
  ['<u>a<u>b</u>c', [underlined('a<u>b'), plain('c')]],
  ['<U>a</U> 1 < 2', [plain('<U>a</U> 1 < 2')]],
  ['\\*a\\* \\<u> \\\\ \\n \\', [plain('*a* <u> \\ \\n \\')]],
  ['constructor', [plain('constructor')]],
  ['', []],
])('%j shows as %j', (text, runs) => {
  expect(helpRuns(text)).toEqual(runs)
})

test('runs are written with as few marks as read back alike', () => {
  expect(helpInlineText([bold('a'), italic('b')])).toBe('**a***b*')
  expect(normalizeHelpInline('**a****b** <u>c</u><u>d</u>')).toBe('**ab** <u>cd</u>')
  // A < needs its backslash only where <u> or </u> would be read.
  expect(escapeHelpInline('1 < 2, <u>')).toBe(String.raw`1 < 2, \<u>`)
})

/** Every text of up to four of the pieces that could be taken for one another. */
function* tellingTexts(length = 4): Generator<string> {
  // Each level yields the empty text too, which is how the shorter texts come about: 4681 in all,
  // with repeats.
  yield ''
  if (length === 0) return
  for (const rest of tellingTexts(length - 1)) {
    for (const piece of ['\\', '*', '**', '<', 'u>', '<u>', '</u>', 'a']) yield piece + rest
  }
}

test('whatever is typed reads back as itself, as plain text and with its styles', () => {
  const faults: string[] = []
  // The set drops repeats: '*' before '*' spells the same as '**'.
  for (const text of new Set(tellingTexts())) {
    const runs = helpRuns(text)
    // Comparing as JSON depends on the order of keys, which holds because `joinRuns` builds each
    // run with its text first and its styles in one fixed order.
    const isSame =
      helpPlainText(escapeHelpInline(text)) === text &&
      JSON.stringify(helpRuns(helpInlineText(runs))) === JSON.stringify(runs)
    if (!isSame) faults.push(text)
  }
  expect(faults).toEqual([])
})

test('a style that is off counts as none, and empty runs go', () => {
  expect(joinRuns([{ text: 'a', bold: false }, bold(''), plain('b')])).toEqual([plain('ab')])
})

test('runs keep their styles when they are cut and trimmed', () => {
  const runs = [plain('  one'), bold('\n'), plain('\ntwo '), italic('three\n\n'), plain(' ')]
  // The first blank line is half bold and half plain, so the pattern has to match across two runs.
  expect(splitRuns(runs, /\n\n/g)).toEqual([[plain('  one')], [plain('two '), italic('three')], [plain(' ')]])
  expect(trimRuns(runs)).toEqual([plain('one'), bold('\n'), plain('\ntwo '), italic('three')])
  expect(trimRuns([plain(' '), bold('\n')])).toEqual([])
})
