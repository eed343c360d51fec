/*
 * Gives a setup step one save function that turns failure into false and a message on the frame,
 * so callers needn't catch.
 */
import { useState } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import { saveSettings } from '../../data/api/settings.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { notifySettingsSaved } from '../../state/settings.tsx'
import { createAutosave } from './autosave.ts'
import type { SetupStepData } from './setupStepData.ts'

export type SentSettings = Parameters<typeof saveSettings>[0]

/** Saves what a step asks for. Answers whether it could be saved; if not, the frame says why. */
export function useStepSaves<Value>(
  data: SetupStepData,
  patchFor: (value: Value) => SentSettings,
  keyOf: (value: Value) => string,
  initial?: Value | null,
) {
  // The order matters: a rejected save skips both the notice and the refresh.
  const write = useStableCallback(async (value: Value) => {
    await saveSettings(patchFor(value))
    notifySettingsSaved()
    await data.refresh()
  })
  // Made once per mounted component, so keyOf and initial count as they were at the first render.
  const [saves] = useState(() => createAutosave(write, keyOf, initial))

  return useStableCallback(async (value: Value) => {
    // Takes the last error off the frame before trying again.
    data.onError(null)
    try {
      await saves.save(value)
      return true
    } catch (error) {
      data.onError(errorMessage(error))
      return false
    }
  })
}
