/*
 * Takes one change of step through its phases, from shown to out to waiting and back to shown,
 * asking for another on the way.
 */
import { expect, test } from 'vitest'
import { askTourStep, type TourFade, tourStepGone, tourStepReady } from './tourFade.ts'

test('what is asked while the steps change is dropped', () => {
  const first: TourFade = { at: 0, phase: 'shown' }
  const leaving = askTourStep(first, 1, false)
  // toBe wants the very same object, so the step already chosen can't have been altered.
  expect(askTourStep(leaving, 2, false)).toBe(leaving)
  const waiting = tourStepGone(leaving)
  expect(askTourStep(waiting, 2, false)).toBe(waiting)
  expect(tourStepReady(waiting)).toEqual({ at: 1, phase: 'shown' })
  // Where nothing moves, nothing has to be waited for.
  expect(askTourStep(first, 1, true)).toEqual({ at: 1, phase: 'shown' })
})
