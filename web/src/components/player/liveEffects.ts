import { useSyncExternalStore } from 'react'
import { type EffectSettings, FLAT_EFFECTS } from '../../data/effects/effectSettings.ts'
import { watched } from '../../lib/watched.ts'
import { heldAudio } from './heldAudio.ts'
import { recordingEffects } from './recordingEffects.ts'

/** What is heard now. What is off keeps its values, so that switching it on again brings them back. */
const live = watched<EffectSettings>(FLAT_EFFECTS)
/** Whose effects they are. */
let recordingId: string | null = null

export const currentEffects = live.get
export const onEffectsChange = live.subscribe
export const useLiveEffects = () => useSyncExternalStore(live.subscribe, live.get)

/** From now on this recording's effects are heard and changed, whatever plays. */
export function selectEffectsRecording(id: string) {
  if (id === recordingId) return
  recordingId = id
  live.set(recordingEffects.get(id))
}

/** What the player holds sounds like itself again, whose effects were looked at last. */
export function hearHeldRecording() {
  const { id } = heldAudio.get()
  if (id !== null) selectEffectsRecording(id)
}

/** For effects that were only read after their recording was chosen. */
export function hearStoredEffects() {
  if (recordingId !== null) live.set(recordingEffects.get(recordingId))
}

/** Changes what is heard, and keeps it with the recording. */
export function changeEffects(changes: Partial<EffectSettings>) {
  live.set({ ...live.get(), ...changes })
  if (recordingId !== null) recordingEffects.set([recordingId], live.get())
}

/** The recording sounds as it was made. */
export function clearRecordingEffects(id: string) {
  recordingEffects.set([id], FLAT_EFFECTS)
  if (id === recordingId) live.set(FLAT_EFFECTS)
}

/** What is heard now becomes the effects of all these recordings. */
export const applyLiveEffectsToAll = (ids: readonly string[]) => recordingEffects.set(ids, live.get())
