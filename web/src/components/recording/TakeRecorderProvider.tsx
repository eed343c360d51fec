import { createContext, type ReactNode, useContext, useEffect, useState, useSyncExternalStore } from 'react'
import { useLibrary } from '../../state/library.tsx'
import { takeHoldsMicrophone } from './recordingOwner.ts'
import { TakeRecorder } from './takeRecorder.ts'

const RecorderContext = createContext<TakeRecorder | null>(null)

export function TakeRecorderProvider({ children }: { children: ReactNode }) {
  const { dispatch, refresh } = useLibrary()
  const [recorder] = useState(() => new TakeRecorder({ dispatch, refresh }))
  useEffect(() => recorder.listen(), [recorder])
  return <RecorderContext value={recorder}>{children}</RecorderContext>
}

function useRecorder() {
  const recorder = useContext(RecorderContext)
  if (!recorder) throw new Error('useTakeRecorder must be used inside TakeRecorderProvider')
  return recorder
}

/** What is being recorded, and the way to begin and end it. */
export function useTakeRecorder() {
  const { state, start, stop, dismiss, forgetSaved } = useRecorder()
  return { ...useSyncExternalStore(state.subscribe, state.get), start, stop, dismiss, forgetSaved }
}

/** How loud it is and how long already. It changes many times a second. */
export function useRecordingMeter() {
  const { meter } = useRecorder()
  return useSyncExternalStore(meter.subscribe, meter.get)
}

/** What Space does instead of playing, while that would go into the microphone. It stops what is recorded by now. */
export function useStopBySpace() {
  const { phase, stop } = useTakeRecorder()
  return takeHoldsMicrophone(phase) ? stop : null
}
