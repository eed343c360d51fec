/*
 * Joins the library's playback state, the shared playback position and the trim window into one
 * view of a recording. Whether the player holds that recording decides both what is read and where
 * a seek goes: on to the player, or into the position store and the library's state.
 */
import { clampPositionToTrim, resolveTrimWindow, type TrimWindow } from '#shared/trimWindow.ts'
import type { UiRecording } from '../../data/types.ts'
import { useLibrary } from '../../state/library.tsx'
import { usePlaybackLength } from '../player/heldAudio.ts'
import { seekPlayback, setPlaybackPosition, usePlaybackPosition } from '../player/playbackPosition.ts'

/** The open track as the player has it, or would have it. */
export function useTrackSound(recording: UiRecording) {
  const { id, trimStartSeconds, trimEndSeconds } = recording
  const { state, dispatch } = useLibrary()
  const { recordingId, playing } = state.playback
  const isCurrent = recordingId === id
  // These seconds belong to whatever the player holds. With another track in it, the position
  // given out below is 0.
  const seconds = usePlaybackPosition()
  const duration = usePlaybackLength(recording)
  const trim = resolveTrimWindow(duration, trimStartSeconds, trimEndSeconds)

  return {
    id,
    duration,
    trim,
    isPlaying: isCurrent && playing,
    position: isCurrent ? seconds : 0,
    playOrPause: () => dispatch({ type: 'PLAY_TOGGLE', id }),
    /** A track that the player doesn't hold yet is taken up there, and rests. */
    seek(to: number, within: TrimWindow = trim) {
      if (isCurrent) return seekPlayback(to, duration, within)
      // Clamped once, so that the position store and the library get the same number.
      const positionSeconds = clampPositionToTrim(to, within)
      setPlaybackPosition(positionSeconds)
      dispatch({ type: 'SEEK_FOR', id, positionSeconds })
    },
  }
}

export type TrackSound = ReturnType<typeof useTrackSound>
