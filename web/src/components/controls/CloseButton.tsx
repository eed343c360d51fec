/*
 * Draws an X button whose label is both its accessible name and its native tooltip, since the icon
 * is hidden from screen readers.
 */
import { X } from 'lucide-react'
import { mergeClassNames } from '../../lib/classNames.ts'

interface CloseButtonProps {
  label: string
  className?: string
  onClick: () => void
}

export const CloseButton = ({ label, className, onClick }: CloseButtonProps) => (
  <button
    type="button"
    className={mergeClassNames('nb-btn size-icon', className)}
    aria-label={label}
    title={label}
    onClick={onClick}
  >
    <X aria-hidden className="size-4" />
  </button>
)
