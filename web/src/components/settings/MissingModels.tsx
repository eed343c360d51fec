import type { SettingsResponse } from '#shared/settings.ts'
import { missingModels } from '../firstUse/firstUse.ts'
import { useSetupText } from '../firstUse/setupWordsInForce.ts'
import { ModelFile } from './ModelFile.tsx'
import { SettingsSection } from './SettingsSection.tsx'
import type { ModelFollower } from './useModelFollower.ts'

interface MissingModelsProps {
  settings: SettingsResponse
  follower: ModelFollower
}

/** The way to a model that setup asked for, as long as it isn't there. */
export function MissingModels({ settings, follower }: MissingModelsProps) {
  const text = useSetupText()
  return missingModels({ ...settings, models: [...follower.models] }).map(({ model, label, what }) => (
    <SettingsSection
      key={model.id}
      title={text('models', label)}
      helpId="settings-general/missing-model"
      about={text('models', what)}
    >
      <ModelFile model={model} follower={follower} />
    </SettingsSection>
  ))
}
