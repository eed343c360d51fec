import { useSyncExternalStore } from 'react'
import type { UiRecording } from '../../data/types.ts'
import { watched } from '../../lib/watched.ts'

/** The recording in the window's player. */
interface HeldAudio {
  id: string | null
  /** 0 until it's known. */
  lengthSeconds: number
  /** Why it can't be played, in plain words. */
  error: string | null
}

export const NO_AUDIO: HeldAudio = { id: null, lengthSeconds: 0, error: null }

export const heldAudio = watched(NO_AUDIO)

type Timed = Pick<UiRecording, 'id' | 'durationSeconds'>

/** The length of a recording. Where the library doesn't know it, it's 0 until the player has opened the file. */
export function playbackLength({ id, durationSeconds }: Timed) {
  const held = heldAudio.get()
  return durationSeconds || (held.id === id ? held.lengthSeconds : 0)
}

export const usePlaybackLength = (recording: Timed) =>
  useSyncExternalStore(heldAudio.subscribe, () => playbackLength(recording))

/** Why the recording didn't play, until it's tried again. */
export const usePlaybackError = (id: string) =>
  useSyncExternalStore(heldAudio.subscribe, () => (heldAudio.get().id === id ? heldAudio.get().error : null))
