/*
 * Holds the one Tuner for everything beneath it and decides when it may listen. The button and the
 * window event both open it through the same function, so the same checks hold for either.
 * Readings stay in the tuner's own store, to which the two hooks at the end subscribe, so a new
 * reading doesn't go through this provider's state.
 */
import { createContext, type ReactNode, useContext, useEffect, useState, useSyncExternalStore } from 'react'
import { showsTuner } from '../../data/edition.ts'
import { onWindowEvent, TUNER_EVENT } from '../../data/windowEvents.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { useEdition } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { takeHoldsMicrophone } from '../recording/recordingOwner.ts'
import { useTakeRecorder } from '../recording/TakeRecorderProvider.tsx'
import { Tuner } from './tuner.ts'

interface TunerAccess {
  tuner: Tuner
  /** This edition has one. */
  available: boolean
  open: () => void
}

const TunerContext = createContext<TunerAccess | null>(null)

export function TunerProvider({ children }: { children: ReactNode }) {
  const { state, dispatch } = useLibrary()
  const { phase } = useTakeRecorder()
  const available = showsTuner(useEdition())
  // Made by an initialiser, so that one Tuner lasts through all renders.
  const [tuner] = useState(() => new Tuner())
  const canListen = available && !takeHoldsMicrophone(phase)

  const open = useStableCallback(() => {
    // Phases that wait for a microphone count as open too, so asking again changes nothing.
    if (!canListen || tuner.state.get().phase !== 'closed') return
    // The menu bar's item is there on every screen, but without the notebook nothing would show that the app listens.
    if (state.loadStatus !== 'ready') return
    dispatch({ type: 'PAUSE' })
    void tuner.listen()
  })
  useEffect(() => tuner.watchPage(), [tuner])
  // The check in open only prevents a new start. This ends a tuner that is already open when a
  // take claims the microphone.
  useEffect(() => {
    if (!canListen) tuner.close()
  }, [tuner, canListen])
  useEffect(() => {
    if (!available) return undefined
    return onWindowEvent(TUNER_EVENT, open)
  }, [available, open])

  return <TunerContext value={{ tuner, available, open }}>{children}</TunerContext>
}

function useAccess() {
  const access = useContext(TunerContext)
  if (!access) throw new Error('useTuner must be used inside TunerProvider')
  return access
}

/** Apart from the rest, which changes with every reading. */
export function useTunerStarts() {
  const { state } = useAccess().tuner
  // The snapshot is a boolean, so readings that leave it unchanged cause no render.
  return useSyncExternalStore(state.subscribe, () => state.get().phase === 'starting')
}

/** What the tuner hears, and the way to open and set it. */
export function useTuner() {
  const { tuner, available, open } = useAccess()
  const state = useSyncExternalStore(tuner.state.subscribe, tuner.state.get)
  // Taken off their object, so none of these may rely on being called as a method of the tuner.
  const { close, setTuning, setLocked } = tuner
  const toggle = state.phase === 'closed' ? open : close
  return { ...state, available, open, close, toggle, setTuning, setLocked }
}
