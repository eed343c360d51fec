import type { ReactNode } from 'react'

interface EffectsPopoverProps {
  recordingId: string
  /** The track's player. */
  children: ReactNode
}

/** A track's player, with the button that opens its effects beside it. */
export function EffectsPopover({ children }: EffectsPopoverProps) {
  return children
}
