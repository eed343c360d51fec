/*
 * Draws a labelled tick box for a switch that is kept elsewhere: box says whether it's on and
 * takes the new choice.
 */
import type { ReactNode, RefCallback } from 'react'
import type { useSavedSwitch } from './useSavedSwitch.ts'

interface TickBoxProps {
  box: ReturnType<typeof useSavedSwitch>
  describedBy?: string
  boxRef?: RefCallback<HTMLInputElement>
  children: ReactNode
}

/**
 * The tick follows box.isOn and not the click, so a choice that isn't kept shows as undone.
 */
export const TickBox = ({ box, describedBy, boxRef, children }: TickBoxProps) => (
  <label className="flex min-h-7 items-start gap-2">
    <input
      ref={boxRef}
      type="checkbox"
      className="mt-1 accent-accent"
      checked={box.isOn}
      aria-describedby={describedBy}
      onChange={(event) => void box.choose(event.target.checked)}
    />
    <span>{children}</span>
  </label>
)
