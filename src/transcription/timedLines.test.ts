/*
 * Pins down how text without times is spread over its sound, and that times from a speech model
 * win over made-up ones.
 */
import { expect, test } from 'vitest'
import { buildTranscriptSegments, resolveTranscriptSegments } from './timedLines.ts'

// Three sentences over 30 s from 10 s start 10 s apart. Two lines stay whole despite the full stop
// inside one, and their length of 0 is raised to 0.5, hence 0.25. Hyphens within words don't
// split.
test.each<[string, number, number, [number, string][]]>([
  [
    'Is it on? It is! Good.',
    10,
    30,
    [
      [10, 'Is it on?'],
      [20, 'It is!'],
      [30, 'Good.'],
    ],
  ],
  [
    ' first. line\r\n\r\nsecond - line ',
    0,
    0,
    [
      [0, 'first. line'],
      [0.25, 'second - line'],
    ],
  ],
  [
    'low-key riff — in D. - - twice',
    1,
    1,
    [
      [1, 'low-key riff'],
      [1.333, 'in D.'],
      [1.667, 'twice'],
    ],
  ],
  [' \n ', 0, 10, []],
])('%j is spread over the sound it came from', (text, start, seconds, expected) => {
  const segments = buildTranscriptSegments(text, start, seconds)
  expect(segments).toEqual(expected.map(([t, line]) => ({ t, text: line })))
})

test('times that were heard stand', () => {
  const whisperSegments = [{ t: 12.5, text: 'one' }]
  const transcript = { text: 'one', sampleStartSeconds: 10, sampleSeconds: 30 }
  expect(resolveTranscriptSegments({ ...transcript, whisperSegments })).toEqual(whisperSegments)
  // An empty list counts as no times at all.
  expect(resolveTranscriptSegments({ ...transcript, whisperSegments: [] })).toEqual([{ t: 10, text: 'one' }])
})
