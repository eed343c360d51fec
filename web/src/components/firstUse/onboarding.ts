import { readStored, writeStored } from '../../lib/storage.ts'
import type { OnboardingState } from '../../state/firstUse.ts'

const FORCE_KEY = 'pellucrane.onboarding.force'
const DISMISSED_KEY = 'pellucrane.onboarding.dismissed'
const TOUR_PENDING_KEY = 'pellucrane.tourPending'

/** What this window remembers of setup, until the server has said more. */
export function initialOnboardingState(): OnboardingState {
  if (readStored(FORCE_KEY) === '1') return 'needed'
  return readStored(DISMISSED_KEY) === '1' ? 'done' : 'checking'
}

/** The page opens setup when it loads next. */
export const armFirstUse = () => writeStored(FORCE_KEY, '1')

export const clearOnboardingForce = () => writeStored(FORCE_KEY, null)

export function rememberSetupDone() {
  writeStored(DISMISSED_KEY, '1')
  clearOnboardingForce()
}

/** The tour of the main screen waits to be played. */
export const isTourPending = () => readStored(TOUR_PENDING_KEY) === '1'

export const setTourPending = (isPending: boolean) => writeStored(TOUR_PENDING_KEY, isPending ? '1' : null)
