/*
 * Checks the tour's geometry on plain numbers, without a page: where the card stands, how labels
 * are spread, and how a large box is cut.
 */
import { expect, test } from 'vitest'
import { calloutPlace, litPart, tourIconLabels } from './tourPlaces.ts'

const VIEW = { width: 1000, height: 700 }
/**
 * With this view the card's top can be at most 700 - 190 - 12 = 498, and its left at most 1000 -
 * 352 - 12 = 636.
 */
const CARD = { width: 352, height: 190 }

// For 'above', below would be 640 + 14 = 654, past 498, so the top is 600 - 14 - 190 = 396.
test.each([
  ['below', { top: 100, left: 400, width: 200, height: 40 }, false, { top: 154, left: 324 }],
  ['below, within the window', { top: 6, left: 960, width: 28, height: 28 }, false, { top: 48, left: 636 }],
  ['above', { top: 600, left: 400, width: 200, height: 40 }, false, { top: 396, left: 324 }],
  ['left of it', { top: 600, left: 500, width: 200, height: 40 }, true, { top: 498, left: 134 }],
  ['right of it', { top: 100, left: 100, width: 300, height: 560 }, false, { top: 285, left: 414 }],
  [
    'right where both sides are equal',
    { top: 600, left: 400, width: 200, height: 40 },
    true,
    { top: 498, left: 614 },
  ],
])('the card stands %s', (_, anchor, notAbove, place) => {
  expect(calloutPlace(anchor, CARD, VIEW, notAbove)).toEqual(place)
})

/**
 * Gives each label's text, left and lower edge, and where its line starts and ends across.
 */
const labelsAt = (middles: number[], width: number) =>
  tourIconLabels(
    middles.map((cx) => ({ label: String(cx), width, cx, top: 300 })),
    VIEW,
  ).map(({ label, left, top, height, from, to }) => [label, left, top + height, from.x, to.x])

// For the tight row, three labels of 90 with gaps of 10 make 290; centred on 500 they start at
// 355.
test.each([
  [
    'over its icon',
    [700, 500],
    90,
    [
      ['500', 455, 274, 500, 500],
      ['700', 655, 274, 700, 700],
    ],
  ],
  [
    'beside the others where they are tight',
    [460, 500, 540],
    90,
    [
      ['460', 355, 274, 400, 460],
      ['500', 455, 274, 500, 500],
      ['540', 555, 274, 600, 540],
    ],
  ],
  [
    'within the left edge',
    [20, 60],
    90,
    [
      ['20', 12, 274, 57, 20],
      ['60', 112, 274, 157, 60],
    ],
  ],
  ['within the right edge', [980], 90, [['980', 898, 274, 943, 980]]],
  ['nowhere without icons', [], 90, []],
])('each label stands %s', (_, middles, width, labels) => {
  expect(labelsAt(middles, width)).toEqual(labels)
})

test('of what is larger than the window, the part inside is lit', () => {
  // The lower edge, 2080, is cut to 700 - 8 = 692, which leaves 612.
  expect(litPart({ top: 80, left: 400, width: 300, height: 2000 }, VIEW)).toEqual({
    top: 80,
    left: 400,
    width: 300,
    height: 612,
  })
})
