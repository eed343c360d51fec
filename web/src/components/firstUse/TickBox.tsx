import type { ReactNode } from 'react'
import type { useSavedSwitch } from './useSavedSwitch.ts'

interface TickBoxProps {
  box: ReturnType<typeof useSavedSwitch>
  describedBy?: string
  children: ReactNode
}

export const TickBox = ({ box, describedBy, children }: TickBoxProps) => (
  <label className="flex min-h-7 items-start gap-2">
    <input
      type="checkbox"
      className="mt-1 accent-accent"
      checked={box.isOn}
      aria-describedby={describedBy}
      onChange={(event) => void box.choose(event.target.checked)}
    />
    <span>{children}</span>
  </label>
)
