/*
 * Puts a button beside a track's player that opens and closes a dialog with its effects. isOpen
 * says whether the dialog is wanted, isThere whether it's mounted. The button sets both; Escape or
 * a press elsewhere clears only isOpen, and the effect clears isThere once the fade is over.
 */
import './effects.css'
import { SlidersHorizontal } from 'lucide-react'
import { type ReactNode, useEffect, useId, useRef, useState } from 'react'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { TrackEffectsPanel } from './TrackEffectsPanel.tsx'

/** Enough for the panel to fade. */
const FADE_MS = 150

interface EffectsPopoverProps {
  recordingId: string
  /** The track's player. It stays within reach while its effects are open. */
  children: ReactNode
}

/** A track's player, with the button that opens its effects beside it. */
export function EffectsPopover({ recordingId, children }: EffectsPopoverProps) {
  const id = useId()
  const place = useRef<HTMLDivElement>(null)
  const button = useRef<HTMLButtonElement>(null)
  const panel = useRef<HTMLDivElement>(null)
  const [isOpen, setOpen] = useState(false)
  const [isThere, setThere] = useState(false)

  useEffect(() => {
    if (!isOpen) {
      // Opening again within the 150 ms clears this timer, which would otherwise remove the open
      // panel.
      const fading = setTimeout(() => setThere(false), FADE_MS)
      return () => clearTimeout(fading)
    }
    const press = ({ target }: Event) => {
      // The button lies within place as well. If its press closed the panel here, the click that
      // follows would open it again.
      if (target instanceof Node && !place.current?.contains(target)) setOpen(false)
    }
    const key = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented) return
      event.preventDefault()
      // Focus within the panel would be lost when that is unmounted. Focus anywhere else stays
      // where it is.
      if (panel.current?.contains(document.activeElement)) button.current?.focus()
      setOpen(false)
    }
    // Listens in the capture phase, so a press counts even if an element below stops it from
    // bubbling.
    document.addEventListener('mousedown', press, true)
    document.addEventListener('keydown', key)
    return () => {
      document.removeEventListener('mousedown', press, true)
      document.removeEventListener('keydown', key)
    }
  }, [isOpen])

  return (
    <div ref={place} className="effects">
      {children}
      <NotebookButton
        ref={button}
        size="icon"
        tip="brief"
        aria-label="Effects"
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        aria-controls={isThere ? id : undefined}
        data-help="notebook-track/effects"
        onClick={() => {
          setOpen(!isOpen)
          setThere(true)
        }}
      >
        <SlidersHorizontal size={16} />
      </NotebookButton>
      {isThere && (
        <div
          ref={panel}
          id={id}
          role="dialog"
          aria-label="Effects"
          className="effects-panel"
          data-open={isOpen}
        >
          <TrackEffectsPanel recordingId={recordingId} />
        </div>
      )}
    </div>
  )
}
