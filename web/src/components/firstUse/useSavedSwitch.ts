import { useState } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import { saveSettings } from '../../data/api/settings.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { notifySettingsSaved } from '../../state/settings.tsx'
import { createAutosave } from './autosave.ts'
import type { SetupStepData } from './setupStepData.ts'

type Patch = Parameters<typeof saveSettings>[0]

/** A choice that is saved as soon as it's made. Until then it's what is stored, and again if it can't be saved. */
export function useSavedSwitch(data: SetupStepData, stored: boolean, patchFor: (isOn: boolean) => Patch) {
  const [chosen, setChosen] = useState<boolean | null>(null)
  const isOn = chosen ?? stored
  const write = useStableCallback(async (next: boolean) => {
    await saveSettings(patchFor(next))
    notifySettingsSaved()
    await data.refresh()
  })
  const [saves] = useState(() => createAutosave(write, String))

  /** Whether it could be saved; if not, the frame says why. */
  async function save(next = isOn) {
    data.onError(null)
    try {
      await saves.save(next)
      return true
    } catch (error) {
      data.onError(errorMessage(error))
      return false
    }
  }
  async function choose(next: boolean) {
    setChosen(next)
    if (!(await save(next))) setChosen(null)
  }
  return { isOn, wasChosen: chosen !== null, choose, save }
}
