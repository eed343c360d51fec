/*
 * Ties the one audio player to the library's state: changes of the recording or playback go to the
 * player, and its own starts and stops come back as actions. It also loads the stored effects and
 * prepares the sound once.
 */
import { useEffect, useState } from 'react'
import { useLibrary } from '../../state/library.tsx'
import { prepareSound } from './audioGraph.ts'
import { AudioPlayer } from './audioPlayer.ts'
import { hearStoredEffects } from './liveEffects.ts'
import { recordingEffects, useEffectsLoaded } from './recordingEffects.ts'

/** Plays what the library says, for as long as the calling view is on screen. There's one for the window. */
export function usePlaybackEngine() {
  const { state, dispatch } = useLibrary()
  const { playback, recordings } = state
  const recording = recordings.find(({ id }) => id === playback.recordingId) ?? null
  // Made by an initialiser, so that later renders keep the same player.
  const [player] = useState(
    () => new AudioPlayer((isPlaying) => dispatch({ type: isPlaying ? 'PLAY' : 'PAUSE' })),
  )
  useEffect(() => player.listen(), [player])
  useEffect(() => player.follow(recording, playback), [player, recording, playback])

  const areEffectsLoaded = useEffectsLoaded()
  // A recording may have been chosen before its effects were read.
  useEffect(() => {
    if (areEffectsLoaded) hearStoredEffects()
  }, [areEffectsLoaded])
  useEffect(() => {
    void recordingEffects.load()
    void prepareSound()
    // A change may still be waiting for its delayed save when the page goes.
    window.addEventListener('pagehide', recordingEffects.flush)
    return () => window.removeEventListener('pagehide', recordingEffects.flush)
  }, [])
}
