/*
 * Shows the download cards for models that are still missing, and disappears once there are none.
 * It starts from the settings that the page was opened with and then reads them anew on its own,
 * by a poll and whenever the downloads ask for it. A drop in the number of missing models is what
 * brings the message.
 */
import { useState } from 'react'
import type { SettingsResponse } from '#shared/settings.ts'
import { fetchSettings } from '../../data/api/settings.ts'
import { setupStepTitle } from '../../data/setupWords.ts'
import { usePoll } from '../../lib/usePoll.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { missingModels, modelsReady } from '../../state/firstUse.ts'
import { useSetupWords } from '../../state/setupWordsInForce.ts'
import { ModelCards } from '../firstUse/ModelCards.tsx'
import { useModelDownloads } from '../firstUse/modelDownloads.ts'
import { SettingsSection } from './SettingsSection.tsx'
import type { StatusLine } from './useStatusLine.ts'

/** A download that broke off is taken up again by itself. */
const LOOK_AGAIN_MS = 3000

interface MissingModelsProps {
  opened: SettingsResponse
  status: StatusLine
}

/** The models that setup asked for, as long as they aren't there. */
export function MissingModels({ opened, status }: MissingModelsProps) {
  const words = useSetupWords()
  const [settings, setSettings] = useState(opened)
  const missing = missingModels(settings).length
  const refresh = useStableCallback(async () => {
    // A failed read gives back the settings already held, so the count stays the same, nothing is
    // reported and the next look tries again.
    const news = await fetchSettings().catch(() => settings)
    // With two missing before and one now, the message is shown; with equal counts it isn't.
    if (missingModels(news).length < missing) status.setMessage('Model downloaded.')
    setSettings(news)
  })
  const downloads = useModelDownloads({ settings, refresh }, { isUnasked: false })
  usePoll(refresh, LOOK_AGAIN_MS, missing > 0)
  // Comes after all the hooks, since React needs the same hooks in each render, also in the one
  // where the last model has arrived.
  if (missing === 0) return null
  return (
    <SettingsSection title={setupStepTitle(words, 'models')} helpId="settings-general/missing-model">
      <ModelCards
        data={{ settings, onError: status.setError }}
        downloads={downloads}
        ready={modelsReady(settings)}
        removable
        missingOnly
      />
    </SettingsSection>
  )
}
