import { isModelDownloaded } from '../runtime/models.ts'
import { getEffectiveSettings } from '../settings/settings.ts'

/** Whether words can be written down: whisper.cpp needs the model that the settings name. */
export function whisperPresent() {
  const { transcribeBackend, whisperModel } = getEffectiveSettings()
  return transcribeBackend !== 'whisper_cpp' || isModelDownloaded(whisperModel)
}
