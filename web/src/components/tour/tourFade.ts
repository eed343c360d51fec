import type { CSSProperties } from 'react'

export const TOUR_FADE_OUT_MS = 200
/** The next step's; the light moves on to it for as long. */
export const TOUR_FADE_IN_MS = 250

/** From one step to another: the old one fades out, the next waits unseen until its place is known, and fades in. */
export type TourFade = Readonly<
  { at: number; phase: 'shown' | 'waiting' } | { at: number; phase: 'out'; next: number }
>

/** While the steps change, nothing else is asked: the second press of a double click would skip a step. */
export function askTourStep(fade: TourFade, next: number, isCalm: boolean): TourFade {
  if (fade.phase !== 'shown' || next === fade.at) return fade
  return isCalm ? { at: next, phase: 'shown' } : { at: fade.at, phase: 'out', next }
}

export const tourStepGone = (fade: TourFade): TourFade =>
  fade.phase === 'out' ? { at: fade.next, phase: 'waiting' } : fade

export const tourStepReady = (fade: TourFade): TourFade =>
  fade.phase === 'waiting' ? { at: fade.at, phase: 'shown' } : fade

export const tourFadeStyle = ({ phase }: TourFade, isCalm: boolean): CSSProperties => ({
  opacity: phase === 'shown' ? 1 : 0,
  transition: isCalm ? 'none' : `opacity ${phase === 'out' ? TOUR_FADE_OUT_MS : TOUR_FADE_IN_MS}ms ease-out`,
})
