/*
 * Checks how the tips' bullets turn into tour steps and which recording is opened for a step that
 * needs a track. Both functions work on plain values alone, so strings and small objects do for
 * input.
 */
import { expect, test } from 'vitest'
import { SETUP_WORDS, setupText } from '../../data/setupWords.ts'
import { tourSteps, tourTrack } from './tourSteps.ts'

test('each bullet is a step, and only bullets take a place', () => {
  // The bullet inside the ':::later' block yields no step, so 'Icons' takes the second anchor and
  // not the third.
  const tips = [
    'Tips',
    '- Words',
    'on two lines',
    ':::later',
    '- Not yet',
    ':::',
    'Between',
    '',
    '- Icons',
    '- Help',
    '- More',
  ]
  expect(tourSteps(tips.join('\n'))).toEqual([
    { lines: ['Words', 'on two lines'], anchor: '[data-help="notebook-track/lyrics"]', needsTrack: true },
    { lines: ['Icons'], anchor: '[data-help="notebook-track/keep-hold-and-trash"]', needsTrack: true },
    { lines: ['Help'], anchor: '[data-tour="help"]', needsTrack: false },
    { lines: ['More'], anchor: null, needsTrack: false },
  ])
  expect(tourSteps('Tips\n\nNone')).toEqual([])
  expect(tourSteps(setupText(SETUP_WORDS, 'ready', 'tips'))).toHaveLength(3)
})

test.each([
  ['C', 'C'],
  ['A', 'B'],
  [null, 'B'],
])('with %s open, a step that needs a processed track opens %s', (activeId, opened) => {
  const recordings = [
    { id: 'A', transcribedAt: null },
    { id: 'B', transcribedAt: '2026-03-05T21:00:00.000Z' },
    { id: 'C', transcribedAt: '2026-03-05T21:00:00.000Z' },
  ]
  expect(tourTrack(recordings, activeId)).toBe(opened)
  // With A alone nothing is processed, so the answer is null even while A is the open one.
  expect(tourTrack(recordings.slice(0, 1), activeId)).toBeNull()
})
