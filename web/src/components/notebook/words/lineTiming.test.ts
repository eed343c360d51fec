import { expect, test } from 'vitest'
import { recording } from '../../../testing/recordings.ts'
import { activeLineIndex, lineSpans, segmentLineSpans } from './lineTiming.ts'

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

  // The lines as they are shown, of which none is cut any more.
  const long = [{ t: 4, text: 'Harbor light. Home' }, ...heard.slice(1)]
  const shown = recording('A', { ...known, transcript: long, durationSeconds: 30 })
  expect(lineSpans(shown, true)).toEqual([
    { start: 4, end: 9 },
    { start: 9, end: 30 },
  ])

  const own = { ...known, originalTranscript: typed }
  expect(lineSpans(recording('A', own), true)).toEqual([null, null, null])
})
