import { useState } from 'react'
import type { SetupStepData } from './setupStepData.ts'
import { type SentSettings, useStepSaves } from './useStepSaves.ts'

/** A choice that is saved as soon as it's made. Until then it's what is stored, and again if it can't be saved. */
export function useSavedSwitch(
  data: SetupStepData,
  stored: boolean,
  patchFor: (isOn: boolean) => SentSettings,
) {
  const [chosen, setChosen] = useState<boolean | null>(null)
  const isOn = chosen ?? stored
  const hasSaved = useStepSaves(data, patchFor, String)

  async function choose(next: boolean) {
    setChosen(next)
    if (!(await hasSaved(next))) setChosen(null)
  }
  return { isOn, wasChosen: chosen !== null, choose, save: (next = isOn) => hasSaved(next) }
}
