import { expect, test } from 'vitest'
import { placeTooltip } from './tooltip.tsx'

/** A button of 28 pixels. */
const button = (left: number, top: number, tip?: string) => ({
  dataset: tip === undefined ? {} : { tip },
  getBoundingClientRect: () => ({ left, top, right: left + 28, bottom: top + 28, width: 28 }) as DOMRect,
})

test.each([
  ['above its middle', 400, 300, { x: 414, y: 300, align: 'center', below: false }],
  [
    'at its right edge near the right of the window',
    960,
    300,
    { x: 988, y: 300, align: 'end', below: false },
  ],
  ['at its left edge near the left', 4, 300, { x: 4, y: 300, align: 'start', below: false }],
  ['below it near the top', 400, 10, { x: 414, y: 38, align: 'center', below: true }],
])('a tooltip stands %s', (_where, left, top, place) => {
  expect(placeTooltip(button(left, top, 'Keeper'), 1000)).toEqual({ text: 'Keeper', ...place })
})

test('what has no tip gets none', () => {
  expect(placeTooltip(button(400, 300), 1000)).toBeNull()
})
