import { useEffect, useMemo, useRef } from 'react'
import { END_STOP_MARGIN_SECONDS } from '#shared/trimWindow.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { useLibrary } from '../../state/library.tsx'
import { playbackPositionNow } from '../player/playbackPosition.ts'
import { clampRange, initialRange, isInsideRange, shouldLoopBack, type TimeRange } from './snippetRange.ts'
import type { TrackSound } from './useTrackSound.ts'

const LOOK_MS = 16
/** The player stops at the end of the trim. A range that goes as far turns back these few looks before. */
const BEFORE_STOP_SECONDS = END_STOP_MARGIN_SECONDS + (4 * LOOK_MS) / 1000

/** The part of the open track that is framed to be cut out. Whoever listens to it hears it over and over. */
export function useClipRange({ id, duration, trim, isPlaying, seek }: TrackSound) {
  const { state, dispatch } = useLibrary()
  const framed = state.snippetSelection
  const range = useMemo(
    () => (framed?.id === id && duration > 0 ? clampRange(framed, duration) : null),
    [framed, id, duration],
  )

  const wasInside = useRef(false)
  const goRound = useStableCallback(() => {
    if (!range) return
    const seconds = playbackPositionNow()
    const endSeconds = Math.min(range.endSeconds, trim.endSeconds - BEFORE_STOP_SECONDS)
    const heard = { ...range, endSeconds }
    wasInside.current ||= isInsideRange(heard, seconds)
    if (shouldLoopBack(seconds, heard, wasInside.current)) seek(range.startSeconds, range)
  })
  const isHeard = range !== null && isPlaying
  useEffect(() => {
    if (!isHeard) return undefined
    wasInside.current = false
    // Not with the frames of the screen, which stop while the window is covered.
    const timer = setInterval(goRound, LOOK_MS)
    return () => clearInterval(timer)
  }, [isHeard, goRound])

  return {
    range,
    /** Frames what begins here, or lets go of what is framed. */
    toggleAt(seconds: number) {
      if (range) return dispatch({ type: 'END_SNIPPET_SELECT' })
      if (duration === 0) return
      const next = initialRange(seconds, duration)
      dispatch({ type: 'BEGIN_SNIPPET_SELECT', id, ...next })
      seek(next.startSeconds, next)
    },
    /** The playhead follows the start. */
    change(next: TimeRange) {
      dispatch({ type: 'SET_SNIPPET_RANGE', id, ...next })
      if (next.startSeconds !== range?.startSeconds) seek(next.startSeconds, next)
    },
  }
}

export type ClipRange = ReturnType<typeof useClipRange>
