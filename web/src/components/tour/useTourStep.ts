import { useEffect, useState } from 'react'
import { wantsCalm } from '../../lib/wantsCalm.ts'
import {
  askTourStep,
  TOUR_FADE_IN_MS,
  TOUR_FADE_OUT_MS,
  type TourFade,
  tourFadeStyle,
  tourStepGone,
  tourStepReady,
} from './tourFade.ts'
import type { TourStep } from './tourSteps.ts'
import { useStepSpot } from './useStepSpot.ts'

const NOTHING: TourStep = { lines: [], anchor: null, needsTrack: false }

/** The step on screen with its place in the window, and the way to another. */
export function useTourStep(steps: readonly TourStep[]) {
  const [isCalm] = useState(wantsCalm)
  const [fade, setFade] = useState<TourFade>({ at: 0, phase: 'shown' })
  const [slides, setSlides] = useState(false)
  const { phase } = fade
  // Whoever edits the tour's words may leave it fewer steps.
  const at = Math.max(0, Math.min(fade.at, steps.length - 1))
  const step = steps[at] ?? NOTHING
  const spot = useStepSpot(at, step)
  const isSettled = spot?.at === at

  useEffect(() => {
    if (phase !== 'out') return
    const timer = setTimeout(() => {
      setSlides(true)
      setFade(tourStepGone)
    }, TOUR_FADE_OUT_MS)
    return () => clearTimeout(timer)
  }, [phase])
  useEffect(() => {
    if (phase !== 'waiting' || !isSettled) return
    const frame = requestAnimationFrame(() => setFade(tourStepReady))
    return () => cancelAnimationFrame(frame)
  }, [phase, isSettled])
  useEffect(() => {
    if (phase !== 'shown') return
    const timer = setTimeout(() => setSlides(false), TOUR_FADE_IN_MS)
    return () => clearTimeout(timer)
  }, [phase])

  return {
    at,
    lines: step.lines,
    isShown: phase === 'shown',
    // While the steps change, the light stays where it was until its next place is known.
    spot: isSettled || phase !== 'shown' ? spot : null,
    fadeStyle: tourFadeStyle(fade, isCalm),
    /** The light moves to its next place. Otherwise it keeps to what it shows. */
    slides,
    ask: (next: number) => setFade((now) => askTourStep(now, next, isCalm)),
  }
}
