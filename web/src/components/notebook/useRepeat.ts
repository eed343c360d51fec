import { useEffect, useRef } from 'react'
import { resolveTrimWindow } from '#shared/trimWindow.ts'
import type { UiRecording } from '../../data/types.ts'
import { useLibrary } from '../../state/library.tsx'
import { playbackLength } from '../player/heldAudio.ts'
import { getPlaybackPosition, seekPlayback } from '../player/playbackPosition.ts'
import { useTakeRecorder } from '../recording/TakeRecorderProvider.tsx'
import { useTunerStarts } from '../tuner/TunerProvider.tsx'

/** A track that stops this close to its end has come to it; before that, somebody paused it. */
const END_SECONDS = 0.3

/** Has the open track begin again when it's over, if it's to repeat. */
export function useRepeat(recording: UiRecording, repeats: boolean) {
  const { state, dispatch } = useLibrary()
  const isTunerStarting = useTunerStarts()
  // A track that was stopped because the microphone would hear it doesn't begin again.
  const isMadeSilent = useTakeRecorder().phase === 'starting' || isTunerStarting
  const { recordingId, playing } = state.playback
  const playingId = playing && recordingId === recording.id ? recordingId : null
  const lastId = useRef(playingId)
  useEffect(() => {
    const stoppedId = playingId === null ? lastId.current : null
    lastId.current = playingId
    // Where another track plays now, this one didn't come to its end.
    if (!repeats || isMadeSilent || stoppedId !== recording.id || recordingId !== stoppedId) return
    const length = playbackLength(recording)
    const trim = resolveTrimWindow(length, recording.trimStartSeconds, recording.trimEndSeconds)
    if (length === 0 || getPlaybackPosition() < trim.endSeconds - END_SECONDS) return
    seekPlayback(trim.startSeconds, length, trim)
    dispatch({ type: 'PLAY' })
  }, [playingId, recordingId, repeats, isMadeSilent, recording, dispatch])
}
