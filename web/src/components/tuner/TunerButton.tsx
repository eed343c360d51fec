/*
 * Renders the button that opens and closes the tuner and, in every phase but 'closed', the panel
 * below it. The phase and the actions come from the tuner that the provider shares, while the take
 * recorder's phase decides whether a click does anything.
 */
import './tuner.css'
import { Gauge } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { takeHoldsMicrophone } from '../recording/recordingOwner.ts'
import { useTakeRecorder } from '../recording/TakeRecorderProvider.tsx'
import { TunerPanel } from './TunerPanel.tsx'
import { useTuner } from './TunerProvider.tsx'

/** Opens and closes the tuner, which hangs below it. */
export function TunerButton() {
  const { available, phase, toggle, close } = useTuner()
  const isRecording = takeHoldsMicrophone(useTakeRecorder().phase)
  const place = useRef<HTMLDivElement>(null)
  const button = useRef<HTMLButtonElement>(null)
  // Where nothing shows that the app listens, it doesn't. At once: the menu may open the tuner anew right after.
  useLayoutEffect(() => close, [close])
  // Stays below the hooks, which React needs in the same order on each render.
  if (!available) return null

  const isOpen = phase !== 'closed'
  const label = isOpen ? 'Close the tuner' : 'Tuner'
  const leave = () => {
    // Asked before closing, while the panel still holds the focus. Focus that has gone elsewhere
    // in the window is left there.
    if (place.current?.contains(document.activeElement)) button.current?.focus()
    close()
  }
  return (
    <div ref={place} className="relative">
      <NotebookButton
        ref={button}
        size="icon"
        aria-label={label}
        aria-pressed={isOpen}
        aria-disabled={isRecording}
        tipLabel={isRecording ? 'Tuner (after the recording)' : label}
        data-help="notebook-top-bar/tuner"
        onClick={isRecording ? undefined : toggle}
      >
        <Gauge aria-hidden size={16} />
      </NotebookButton>
      {isOpen && <TunerPanel onClose={leave} />}
    </div>
  )
}
