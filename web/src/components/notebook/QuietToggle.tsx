/*
 * A button that tells whether the library is hidden and asks its parent to turn that round; it
 * keeps no state of its own.
 */
import { PanelLeftClose, PanelLeftOpen } from 'lucide-react'
import { NotebookButton } from '../controls/NotebookButton.tsx'

interface QuietToggleProps {
  /**
   * Sets label, pressed state and icon together; the icon shows what a click would do.
   */
  quiet: boolean
  onToggle: () => void
}

/** Folds the library away, so that only the track is left. */
export const QuietToggle = ({ quiet, onToggle }: QuietToggleProps) => (
  <NotebookButton
    size="icon"
    className="quiet-toggle"
    data-help="notebook-quiet"
    aria-label={quiet ? 'Quiet mode on — show the track list' : 'Quiet mode — hide the track list'}
    aria-pressed={quiet}
    onClick={onToggle}
  >
    {quiet ? <PanelLeftOpen className="size-4" /> : <PanelLeftClose className="size-4" />}
  </NotebookButton>
)
