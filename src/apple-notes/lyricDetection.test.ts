/*
 * Checks the detector on whole sample notes, on the scores of short texts and on the signals of
 * single lines. The last tests turn to the share of repeated lines, first with cases picked by
 * hand and then against a plain comparison of every pair.
 */
import { expect, test } from 'vitest'
import { LOOKS_LIKE_LYRICS, LYRICS, MISSED_LYRICS, NO_LYRICS, UNSURE } from '../../test/writtenNotes.ts'
import { assessLyrics } from './lyricDetection.ts'
import { repeatedLineShare } from './repeatedLines.ts'

test.each([
  ...Object.entries({ ...LYRICS, ...LOOKS_LIKE_LYRICS }).map(([what, text]) => ['lyrics', what, text]),
  ...Object.entries(UNSURE).map(([what, text]) => ['maybe', what, text]),
  ...Object.entries({ ...NO_LYRICS, ...MISSED_LYRICS }).map(([what, text]) => ['not', what, text]),
])('%s: %s', (verdict, _what, text = '') => {
  expect(assessLyrics(text).verdict).toBe(verdict)
})

const VERSE = `I walked along the river
You were there beside me
We sang into the night
And the stars were burning bright`

// The verse alone earns 0.35 for its form, 0.25 for function words and 0.2 for pronouns: 0.8. A
// link or a phone number costs 0.3 and vetoes it. The chorus marker adds 0.1 as structure and the
// second stanza another 0.1, so 0.8 + 0.2 - 0.3 = 0.7, and structure overrides the veto.
test.each([
  ['', 'not', 0],
  ['milk\neggs\nbread\nbutter', 'not', 0],
  [VERSE, 'lyrics', 0.8],
  [`${VERSE}\nhttps://example.com`, 'not', 0.5],
  [`${VERSE}\n+44 117 496 0123`, 'not', 0.5],
  [`${VERSE}\n\nChorus\nhttps://example.com`, 'lyrics', 0.7],
  ['Chorus\nrun to the water\nrun to the water', 'maybe', 0.49],
])('%j is %s with a score of %d', (text, verdict, score) => {
  const assessment = assessLyrics(text)
  expect(assessment.verdict).toBe(verdict)
  expect(assessment.score).toBeCloseTo(score, 5)
})

/** What the detector sees in a line, by the signal that counts it. */
test.each([
  ['chordLines', ['G D Em C', '(Am)(F)', 'F#m7/C# Bbmaj7', 'Asus4 Cadd9'], ['G', 'Good Day', 'a b']],
  [
    'markerLines',
    ['[Verse 2]', 'Pre-chorus:', 'V3', 'CAPO 3'],
    ['v5', 'rehook', `a bridge ${'too '.repeat(9)}far`],
  ],
  ['bulletShare', ['- a', '•a', '12) a', '3 - a', 'B) a', '☑ a'], ['a - b', '3 a', 'ab) c']],
  ['phoneLineShare', ['+44 117 496 0123', 'on 2026-10-03'], ['12 34 56', '1234567890123456']],
  ['addressLineShare', ['14 Old Harbour Rd', 'Apt. #4', 'TX 75001', 'BS1 5TY'], ['the street', 'tx 75001']],
  ['receiptLineShare', ['€ 5', '12,50 eur', 'Subtotal', 'clap x4'], ['5 eur', 'taxi', 'xx4']],
] as const)('%s counts %j, but not %j', (signal, counted, others) => {
  // Each text is a single line, so a share can only be 1 or 0, just like a count. The line is part
  // of the comparison so that a failure names it.
  for (const line of counted) expect([line, assessLyrics(line).signals[signal]]).toEqual([line, 1])
  for (const line of others) expect([line, assessLyrics(line).signals[signal]]).toEqual([line, 0])
})

test('lines and stanzas are measured without the blank ones', () => {
  // The lines hold 40, 30, 20, 10 and 3 characters, so the median is 20. Blank lines part them
  // into three groups, two of which have more than one line.
  const text = `${'a'.repeat(40)}\r\n${'b'.repeat(30)}\n\n  \n${'c'.repeat(20)}\n\n${'d'.repeat(10)}\ne e`
  expect(assessLyrics(text).signals).toMatchObject({ lines: 5, medianLineChars: 20, stanzas: 2 })
  expect(assessLyrics('I’m here, café').signals).toMatchObject({ medianWordsPerLine: 4, pronounLineShare: 1 })
})

// Five words with four in common are 0.8 alike, which is enough; three of four are 0.75, which
// isn't. Lines of a single word don't count even when equal, so the first case gives 2 of 4.
test.each([
  [['one two three four five', 'one two three four six', 'oh', 'oh'], 0.5],
  [['a b c d', 'a b c e'], 0],
  [['go home', 'home go go', 'we go home'], 2 / 3],
  [[], 0],
])('of %j, %d are repeated', (lines, share) => {
  expect(repeatedLineShare(lines)).toBe(share)
})

test('no repeated line is missed for not being compared with every other', () => {
  const words = 'the river and you me stars road home rain fire'.split(' ')
  // The lines have 2 to 10 words and are the same on every run. Where the index is a multiple of
  // 13, the line is one word repeated.
  const lines = Array.from({ length: 400 }, (_, at) =>
    Array.from({ length: 2 + (at % 9) }, (_, place) => words[(at * at + place * (at % 13)) % 10]).join(' '),
  )
  // The rule in its plainest form: both lines need two different words or more, and the shared
  // ones must make up 0.8 of the larger set.
  const isLike = (line: string, other: string) => {
    const [a, b] = [new Set(line.split(' ')), new Set(other.split(' '))]
    const shared = [...a].filter((word) => b.has(word)).length
    return a.size > 1 && b.size > 1 && shared / Math.max(a.size, b.size) >= 0.8
  }
  for (let end = 10; end <= lines.length; end += 10) {
    const some = lines.slice(end - 10, end)
    const repeated = some.filter((line, at) =>
      some.some((other, place) => place !== at && isLike(line, other)),
    )
    expect(repeatedLineShare(some)).toBe(repeated.length / some.length)
  }
})
