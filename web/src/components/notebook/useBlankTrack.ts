import { useEffect, useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { NEW_RECORDING_EVENT, onWindowEvent } from '../../data/windowEvents.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { useLibrary } from '../../state/library.tsx'
import { takeNewRecordingRequest } from '../../state/newRecordingLatch.ts'
import { readKeptDraft } from '../recording/draftWordsSaver.ts'
import { newRecordingRunning, panelWhileCapturing } from '../recording/recordingOwner.ts'
import { useTakeRecorder } from '../recording/TakeRecorderProvider.tsx'

interface Opening {
  /** The track that its words have become. Whoever chooses another one leaves the blank track. */
  madeId: string | null
  /** What was open before it. */
  before: string | null
}

/** When the panel shows the blank track, and which track it must show while something is recorded on that. */
export function useBlankTrack(show: (id: string) => void) {
  const { state, dispatch } = useLibrary()
  const { activeRecordingId } = state
  const recorder = useTakeRecorder()
  const { newRecordingId, forgetSaved } = recorder
  const [opening, setOpening] = useState<Opening | null>(() => {
    const isRecorded = newRecordingRunning(recorder) || newRecordingId !== null
    return isRecorded || readKeptDraft() !== null ? { madeId: null, before: null } : null
  })
  const held = panelWhileCapturing(recorder, opening !== null)

  const open = useStableCallback(() => {
    takeNewRecordingRequest()
    if (opening || held) return
    // Out of sight, no track may be played or archived by a key.
    dispatch({ type: 'CLEAR_ACTIVE' })
    setOpening({ madeId: null, before: activeRecordingId })
  })
  useEffect(() => onWindowEvent(NEW_RECORDING_EVENT, open), [open])
  // Asked for on another screen, while a track was open here.
  useLayoutEffect(() => {
    if (takeNewRecordingRequest()) open()
  }, [open])

  const isLeft = activeRecordingId !== null && activeRecordingId !== opening?.madeId
  // What was recorded on it is shown first.
  if (opening && isLeft && !newRecordingRunning(recorder) && newRecordingId === null) setOpening(null)

  const arrive = useStableCallback((id: string) => {
    forgetSaved(id)
    // A server that was restarted saves it some time later; the user may be elsewhere by then.
    if (opening || activeRecordingId === id) show(id)
    setOpening(null)
  })
  useEffect(() => {
    if (newRecordingId !== null) arrive(newRecordingId)
  }, [newRecordingId, arrive])

  return {
    isOpen: held ? 'draft' in held : opening !== null,
    heldTrackId: held && 'track' in held ? held.track : null,
    close: () => {
      if (!newRecordingRunning(recorder)) setOpening(null)
    },
    onCreated: (id: string) => {
      // The words may have left their first track to another window. That one is open still.
      dispatch({ type: 'CLEAR_ACTIVE' })
      // At once: the choice would else pass for that of another track.
      flushSync(() => setOpening((now) => now && { ...now, madeId: id }))
      dispatch({ type: 'SELECT_RECORDING', id })
    },
    onDone: (id: string | null) => {
      setOpening(null)
      if (id !== null) show(id)
      else if (opening?.before) dispatch({ type: 'SELECT_RECORDING', id: opening.before })
    },
  }
}
