import { expect, test } from 'vitest'
import { recording } from '../../../testing/recordings.ts'
import { activeLineIndex, alignLines, lineSimilarities, lineSpans, segmentLineSpans } from './lineTiming.ts'

test('the lines of a segment share its time by their length', () => {
  const segments = [
    { t: 10, text: 'One. Two three.' },
    { t: 20, text: ' ' },
    { t: 25, text: 'Four' },
  ]
  const [first, second, last] = segmentLineSpans(segments, true, 0)
  expect(first).toEqual({ start: 10, end: expect.closeTo(12.857, 3) })
  expect(second).toEqual({ start: first?.end, end: 20 })
  // Nobody knows how long the recording is.
  expect(last).toEqual({ start: 25, end: 55 })
  expect(segmentLineSpans(segments, true, 31).at(-1)?.end).toBe(31)
})

test.each([
  ['Hello, world!', 'hello world', 1],
  ['a a b', 'a b b', 4 / 6],
  ["don't", 'dont', 1],
  ['Ça va, été', 'ça va été', 1],
  ['...', '...', 0],
])('%s and %s are alike by %d', (a, b, share) => {
  expect(lineSimilarities([a], [b])[0]?.[0]).toBeCloseTo(share)
})

const HEARD = ['the ferry leaves at nine', 'and I am on the quay', 'the ferry leaves at nine', 'without me']

test.each<[string, string[], number[]]>([
  ['the same words', HEARD, [0, 1, 2, 3]],
  ['a new line at the top', ['Chorus', ...HEARD], [-1, 0, 1, 2, 3]],
  ['a rewritten line', ['The ferry leaves at ten', 'something new', ...HEARD.slice(2)], [0, -1, 2, 3]],
  ['one of two that are the same', ['the ferry leaves at nine'], [0]],
  ['lines that changed places', ['without me', 'and I am on the quay'], [-1, 1]],
])('edited lines find where they came from: %s', (_what, edited, partners) => {
  expect(alignLines(edited, HEARD)).toEqual(partners)
})

test('edited words keep the times at which they were sung, and typed ones have none', () => {
  const heard = [
    { t: 4, text: 'Harbor light' },
    { t: 9, text: 'On the sea' },
  ]
  const typed = [{ t: 4, text: 'Verse' }, { t: 9, text: 'Harbour light' }, ...heard.slice(1)]
  const known = { transcript: typed, originalTranscript: heard, transcriptUserEdited: true }
  const spans = lineSpans(recording('A', { ...known, durationSeconds: 30 }), true)
  expect(spans).toEqual([null, { start: 4, end: 9 }, { start: 9, end: 30 }])
  expect([3, 4, 8.9, 9, 30].map((seconds) => activeLineIndex(spans, seconds))).toEqual([-1, 1, 1, 2, -1])

  const own = { ...known, originalTranscript: typed }
  expect(lineSpans(recording('A', own), true)).toEqual([null, null, null])
})
