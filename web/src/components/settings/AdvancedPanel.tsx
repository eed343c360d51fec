/*
 * Lays out the settings for transcription and titling: which Whisper model to use, the model
 * files, and the sections for speech gate and trimming. Choices are read from `form` and written
 * through `change`, which is handed on to the sections below. One model follower serves both model
 * files, so they draw on the same list. Two further sections appear only if the beta scope
 * switches them on.
 */
import { TITLE_MODEL_ID } from '#shared/models.ts'
import type { SettingsResponse, WhisperModel } from '#shared/settings.ts'
import { BETA_SCOPE } from '../../data/betaScope.ts'
import { useAppName } from '../../state/edition.tsx'
import { BackendSection } from './BackendSection.tsx'
import { Choice } from './Choice.tsx'
import { SpeechGateSection, TrimSection } from './LevelSections.tsx'
import { ModelFile } from './ModelFile.tsx'
import { SettingsSection } from './SettingsSection.tsx'
import { type SettingsAccess, SettingTick } from './SettingTick.tsx'
import { useModelFollower } from './useModelFollower.ts'
import type { StatusLine } from './useStatusLine.ts'

/**
 * Keyed by the model type, so a model added there without a hint here fails the type check instead
 * of showing "undefined" in the list.
 */
const WHISPER_MODEL_HINTS: Record<WhisperModel, string> = {
  'large-v3-turbo': 'Best accuracy incl. singing (default)',
  small: 'Balanced · lighter download',
  base: 'Fast · modest accuracy',
  tiny: 'Fastest · dev/testing',
}

/**
 * `settings` is what the server answered, with the options and models it knows; the edited values
 * are in the inherited `form`.
 */
interface AdvancedPanelProps extends SettingsAccess {
  settings: SettingsResponse
  status: StatusLine
}

/** How recordings are listened to. */
export function AdvancedPanel({ settings, status, ...access }: AdvancedPanelProps) {
  // `access` is kept whole beside the two parts taken from it, because the sections below get it
  // by spreading.
  const { form, change } = access
  const appName = useAppName()
  // Called once here and passed down, rather than once per model file, so that both report to the
  // same status line.
  const follower = useModelFollower(settings.models, status)
  // Looked up by the value in the form, so the file shown changes as soon as another model is
  // chosen. If the list has no such model, the file part is left out.
  const whisper = follower.models.find(({ id }) => id === form.whisperModel)
  // This id is fixed and not a user's choice; without an entry for it the whole title section is
  // left out.
  const title = follower.models.find(({ id }) => id === TITLE_MODEL_ID)
  return (
    <>
      <p className="py-5 text-soft">
        Transcription settings apply to the next transcribe run. Takes already processed are unchanged until
        you re-run.
      </p>
      <SettingsSection
        title="Whisper model"
        helpId="settings-advanced/whisper-model"
        about="Larger models are more accurate and slower. Everything runs on this Mac."
      >
        <Choice
          label="Whisper model"
          options={settings.options.whisperModels}
          textOf={(model) => `${model} — ${WHISPER_MODEL_HINTS[model]}`}
          value={form.whisperModel}
          onChoose={(whisperModel) => change({ whisperModel })}
        />
        {whisper && (
          <ModelFile
            model={whisper}
            follower={follower}
            note="Required before on-device transcription can run."
          />
        )}
      </SettingsSection>
      {title && (
        <SettingsSection title="Title model" helpId="settings-advanced/title-model" about={title.label}>
          <ModelFile model={title} follower={follower} />
        </SettingsSection>
      )}
      {BETA_SCOPE.transcribeBackend && <BackendSection {...access} settings={settings} />}
      <SpeechGateSection {...access} />
      <TrimSection {...access} />
      {BETA_SCOPE.phoneTitles && (
        <SettingsSection
          title="Titles on phone (experimental)"
          helpId="settings-advanced/titles-on-phone-experimental"
          about={`Experimental: after ${appName} titles a memo, rename it in Mac Voice Memos so iCloud can sync the name to your iPhone. This automates the Voice Memos app and may not work reliably on all systems. Requires Accessibility permission for ${appName} (or Terminal when using the CLI).`}
        >
          <SettingTick
            {...access}
            of="syncTitlesToPhone"
            label="Sync titles to iPhone via Voice Memos"
            shortLabel="Sync titles to phone"
            note={`Off by default. ${appName} titles stay Mac-only unless enabled.`}
          />
        </SettingsSection>
      )}
    </>
  )
}
