/*
 * Checks that a run of like lines is cut to its first two, in text and in timed segments.
 */
import { expect, test } from 'vitest'
import { collapseRepeatedLines, collapseRepeatedSegments } from './repeatedLines.ts'

test('a line the model got stuck on is left twice, a refrain whole', () => {
  const stuck = ' Stay\n\nstay!\r\nSTAY…\nstay\n'
  const refrain = 'go\nStay\ngo\nStay\ngo\nStay'
  expect(collapseRepeatedLines(`${stuck}${refrain}`)).toBe(`Stay\nstay!\n${refrain}`)
})

test('timed lines keep their times, and blank ones their place', () => {
  // The index is the time: 2 goes as a third 'Stay', 7 as a third blank.
  const segments = ['Stay ', 'stay', 'Stay.', '', 'Stay', '', '', ''].map((text, t) => ({ t, text }))
  expect(collapseRepeatedSegments(segments).map(({ t }) => t)).toEqual([0, 1, 3, 4, 5, 6])
})
