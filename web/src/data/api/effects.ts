import type { EffectSettings } from '../effects/effectSettings.ts'
import { accept, request } from './requests.ts'

/** Every recording's effects by its id, as they were once stored. */
type StoredEffects = Record<string, unknown>

export async function fetchRecordingEffects(): Promise<StoredEffects> {
  const { effects = {} } = await accept<{ effects?: StoredEffects }>(await request('recording-effects'), {
    failed: 'Effects could not be read',
  })
  return effects
}

/** Null takes a recording's effects away. With `onlyMissing` those that are stored stay. Answers all there are then. */
export async function saveRecordingEffects(
  set: Readonly<Record<string, EffectSettings | null>>,
  onlyMissing = false,
): Promise<StoredEffects> {
  const reply = await request('recording-effects', { method: 'POST', body: { set, onlyMissing } })
  const { effects = {} } = await accept<{ effects?: StoredEffects }>(reply, {
    failed: 'Effects could not be saved',
  })
  return effects
}
