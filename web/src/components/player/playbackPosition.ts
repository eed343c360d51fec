import { useSyncExternalStore } from 'react'
import type { TrimWindow } from '#shared/trimWindow.ts'
import { watched } from '../../lib/watched.ts'
import { sharedAudioElement } from './audioRegistry.ts'

/** Where the player is, in seconds from the start of the file. The library isn't redrawn for it. */
const position = watched(0)

export const getPlaybackPosition = position.get

export const setPlaybackPosition = (seconds: number) =>
  position.set(Number.isFinite(seconds) ? Math.max(0, seconds) : 0)

export const usePlaybackPosition = () => useSyncExternalStore(position.subscribe, position.get)

/** To the millisecond, where the other is told only now and then. */
export const playbackPositionNow = () => sharedAudioElement().currentTime

/** Moves within the recording that the player holds; without a window, within its length. */
export function seekPlayback(seconds: number, durationSeconds?: number, window?: TrimWindow) {
  const { startSeconds, endSeconds } = window ?? {
    startSeconds: 0,
    endSeconds: Number.isFinite(durationSeconds) ? Number(durationSeconds) : Number.POSITIVE_INFINITY,
  }
  const target = Math.max(startSeconds, Math.min(seconds, endSeconds))
  sharedAudioElement().currentTime = target
  setPlaybackPosition(target)
}
