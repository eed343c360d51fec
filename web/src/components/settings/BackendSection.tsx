/*
 * Shows the choice of transcription backend and, under it, a warning when the program that the
 * chosen backend runs wasn't found. The chosen backend is read from the form being edited, while
 * the list of backends and the paths come from the settings response. So the warning follows a new
 * choice as soon as the form has it, with no need for a fresh response.
 */
import type { SettingsResponse, TranscribeBackend } from '#shared/settings.ts'
import { Choice } from './Choice.tsx'
import { SettingsSection } from './SettingsSection.tsx'
import type { SettingsAccess } from './SettingTick.tsx'

/**
 * The Record type asks for words for each backend, so a new member of TranscribeBackend doesn't
 * compile until it has an entry here.
 */
const TRANSCRIBE_BACKENDS: Record<TranscribeBackend, { label: string; hint: string }> = {
  whisper_cpp: {
    label: 'On-device (whisper.cpp)',
    hint: 'On-device, Metal-accelerated · free (default)',
  },
  whisper_local: { label: 'Python Whisper', hint: 'Python Whisper CLI · dev only' },
}

/** What turns speech into words, and whether it can be found. */
export function BackendSection({ form, change, settings }: SettingsAccess & { settings: SettingsResponse }) {
  const { options, meta } = settings
  // Has the same keys as TranscribeBackend, which lets the form's value pick its tool directly.
  const tools = {
    whisper_cpp: { name: 'whisper-cli', path: meta.whisperCppBin, isThere: meta.whisperCppBinPresent },
    whisper_local: { name: 'Whisper CLI', path: meta.whisperBin, isThere: meta.whisperBinPresent },
  }
  const tool = tools[form.transcribeBackend]
  return (
    <SettingsSection
      title="Transcribe backend"
      helpId="settings-advanced/transcribe-backend"
      about="Both backends run on this Mac. The Python CLI is for development only."
    >
      <Choice
        label="Transcribe backend"
        options={options.transcribeBackends}
        textOf={(backend) => `${TRANSCRIBE_BACKENDS[backend].label} — ${TRANSCRIBE_BACKENDS[backend].hint}`}
        value={form.transcribeBackend}
        onChoose={(transcribeBackend) => change({ transcribeBackend })}
      />
      {!tool.isThere && (
        <p className="font-medium">
          {tool.name} not found at <code>{tool.path}</code>.
        </p>
      )}
    </SettingsSection>
  )
}
