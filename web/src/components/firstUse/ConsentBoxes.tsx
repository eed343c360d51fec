import { type ReactNode, useEffect } from 'react'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import type { Sight } from '../../lib/useUnseen.ts'
import { useSetupText } from '../../state/setupWordsInForce.ts'
import type { SetupStepData } from './setupStepData.ts'
import { TickBox } from './TickBox.tsx'
import { useSavedSwitch } from './useSavedSwitch.ts'

/** The heading that both boxes stand under. */
export const CONSENT_HEADING_ID = 'problem-reports-heading'

interface ConsentBoxProps {
  data: SetupStepData
  /** Of both boxes. */
  sight: Sight
}

/** Ticked for whoever never chose. Nothing is sent before Next says that they have seen it. */
export function ProblemReportsBox({ data, sight }: ConsentBoxProps) {
  const text = useSetupText()
  const stored = data.settings?.stored
  const box = useSavedSwitch(data, stored?.diagnosticsEnabled ?? true, (isOn) => ({
    diagnosticsEnabled: isOn,
  }))
  // As long as nobody knows what was chosen, it may have been a no.
  const isUnsaved = stored !== undefined && stored.diagnosticsEnabled === undefined

  const setStepGate = useStableCallback(data.setStepGate)
  const beforeNext = useStableCallback(async () => {
    if (!isUnsaved && !box.wasChosen) return true
    // In a small window a box may lie below its edge: nobody agrees to what they were never shown.
    return sight.showUnseen() ? false : box.save()
  })
  useEffect(() => {
    setStepGate({ ready: true, beforeNext })
    return () => setStepGate(null)
  }, [setStepGate, beforeNext])

  return (
    <TickBox box={box} describedBy={CONSENT_HEADING_ID} boxRef={sight.watch}>
      {text('models', 'reportsLabel')}
    </TickBox>
  )
}

export function UsageDataBox({ data, sight, children }: ConsentBoxProps & { children: ReactNode }) {
  const isOn = data.settings?.analytics.usageEnabled ?? true
  const box = useSavedSwitch(data, isOn, (next) => ({ usageAnalyticsEnabled: next }))
  return (
    <TickBox box={box} describedBy={CONSENT_HEADING_ID} boxRef={sight.watch}>
      {children}
    </TickBox>
  )
}
