/*
 * Checks how a transcript is read from parsed JSON, from raw bytes and from a path, and then how
 * its words are grouped into lines. The small builders make valid pieces, which the null cases
 * leave out or spoil. The byte cases put the same JSON behind the `tsrp` marker that the search
 * looks for.
 */
import { expect, test } from 'vitest'
import {
  embeddedTranscriptSegments,
  parseEmbeddedTranscript,
  readEmbeddedTranscript,
  readEmbeddedTranscriptFile,
} from './embeddedTranscript.ts'

const timeRange = (start: unknown, end: unknown) => ({ timeRange: [start, end] })
const locale = { identifier: 'en_US' }
const saying = (text: string) => ({ locale, attributedString: [text, timeRange(0, 1)] })
const json = (value: unknown) => `tsrp${JSON.stringify(value)}`

test('both ways of writing the words read the same', () => {
  const texts = ['River', ' ', 'lantern ']
  // The blank run may have null for its attributes, because blank runs are skipped before a time
  // is asked for. It still counts in `text`, where it parts the two words.
  const inline = [texts[0], timeRange(0, 0.5), texts[1], null, texts[2], timeRange(0.5, 1)]
  // The indexes point into a table in the opposite order, so 1 gives `River` its time from 0 to
  // 0.5. The 99 finds nothing, which is harmless on a blank run.
  const table = {
    runs: [texts[0], 1, texts[1], 99, texts[2], 0],
    attributeTable: [timeRange(0.5, 1), timeRange(0, 0.5)],
  }
  for (const attributedString of [inline, table]) {
    expect(parseEmbeddedTranscript({ locale, attributedString })).toEqual({
      locale: 'en-US',
      text: 'River lantern',
      words: [
        { text: 'River', start: 0, end: 0.5 },
        { text: 'lantern', start: 0.5, end: 1 },
      ],
    })
  }
})

// The index 1.5 is refused even though its run is blank: the check for whole numbers covers all
// runs before blank ones are skipped.
test.each([
  ['no locale', { attributedString: ['a', timeRange(0, 1)] }],
  ['odd length', { locale, attributedString: ['a', timeRange(0, 1), 'b'] }],
  ['a text that is none', { locale, attributedString: [1, timeRange(0, 1)] }],
  ['a word without its time', { locale, attributedString: ['a', timeRange(0, 1), 'b', {}] }],
  ['half a time', { locale, attributedString: ['a', { timeRange: [0] }] }],
  ['an endless time', { locale, attributedString: ['a', timeRange(0, Number.POSITIVE_INFINITY)] }],
  ['an end before its start', { locale, attributedString: ['a', timeRange(2, 1)] }],
  ['no words', { locale, attributedString: [' ', null] }],
  [
    'an index between two',
    { locale, attributedString: { runs: [' ', 1.5, 'a', 0], attributeTable: [timeRange(0, 1)] } },
  ],
  [
    'an index past the table',
    { locale, attributedString: { runs: ['a', 1], attributeTable: [timeRange(0, 1)] } },
  ],
  ['no table', { locale, attributedString: { runs: ['a', 0] } }],
  ['no object', ['a']],
])('no transcript: %s', (_, value) => expect(parseEmbeddedTranscript(value)).toBeNull())

// The unclosed object swallows both transcripts behind it without reaching its end. The first is
// still found because the search goes on one byte after the failed marker, not after what it tried
// to read. In the last case the odd text is itself the first transcript, so its brace and quote
// mustn't end the object early.
test.each([
  ['one that never closes', 'tsrp{"a":{', 'First'],
  ['one that is no JSON', 'tsrp{moov}', 'First'],
  ['one of another shape', json({ locale }), 'First'],
  ['a brace and a quote in the words', json(saying('a } \\" { ß')), 'a } \\" { ß'],
])('the first whole transcript among the bytes of a file counts: %s', (_, before, text) => {
  const file = Buffer.concat([
    Buffer.from([0, 0xff, 0x7b]),
    Buffer.from(`${before}\0moov${json(saying('First'))}${json(saying('Second'))}`),
  ])
  expect(readEmbeddedTranscript(file)?.text).toBe(text)
})

// A folder can't be read as a file, so `/` fails in the read just as the missing path does.
test('a file that is missing or no file has none', async () => {
  expect(await readEmbeddedTranscriptFile('/nowhere.m4a')).toBeNull()
  expect(await readEmbeddedTranscriptFile('/')).toBeNull()
})

test('lines break at a pause of more than a second and after twelve words', () => {
  const word = (start: number, end: number) => ({ text: `w${start}`, start, end })
  const lines = (...words: ReturnType<typeof word>[]) =>
    embeddedTranscriptSegments(words).map(({ t, text }) => [t, text])
  // The pause from 1 to 2 is exactly one second and keeps the line going; the 1.2 seconds from 1.3
  // to 2.5 below break it.
  expect(lines(word(0, 0.25), word(0.5, 1), word(2, 2.5))).toEqual([[0, 'w0 w0.5 w2']])
  expect(lines(word(1.23456, 1.3), word(2.5, 3))).toEqual([
    [1.235, 'w1.23456'],
    [2.5, 'w2.5'],
  ])
  // These words follow each other without a pause, so only the count can break the line: 0 to 11
  // fill the first and 12 opens the next.
  const thirteen = Array.from({ length: 13 }, (_, second) => word(second, second + 1))
  expect(lines(...thirteen).map(([t]) => t)).toEqual([0, 12])
  expect(lines()).toEqual([])
})
