import { FIRST_USE_STEP_SHOWN_EVENT, onWindowEvent, sayOnWindow } from '../data/windowEvents.ts'
import type { FirstUseStep } from './firstUse.ts'

let shown: FirstUseStep | null = null

/** The step of setup that the window shows, or null. */
export const firstUseStepShown = () => shown

export function noteFirstUseStepShown(step: FirstUseStep | null) {
  if (step === shown) return
  shown = step
  sayOnWindow(FIRST_USE_STEP_SHOWN_EVENT)
}

/** Listens until the answered function is called. */
export const onFirstUseStepShown = (listener: () => void) =>
  onWindowEvent(FIRST_USE_STEP_SHOWN_EVENT, () => listener())
