import { useId } from 'react'
import type { SettingsForm } from './settingsForm.ts'

/** What a panel needs to show settings and to change them. */
export interface SettingsAccess {
  form: SettingsForm
  change: (news: Partial<SettingsForm>) => void
}

type TickedKey = {
  [Key in keyof SettingsForm]: SettingsForm[Key] extends boolean ? Key : never
}[keyof SettingsForm]

interface TickProps {
  label: string
  /** What a screen reader says in place of a long label. */
  shortLabel?: string
  note?: string
}

interface NotedTickProps extends TickProps {
  checked: boolean
  disabled?: boolean
  onChange: (checked: boolean) => void
}

/** Something that is on or off, with more about it below. */
export function NotedTick({ label, shortLabel, note, checked, disabled, onChange }: NotedTickProps) {
  const id = useId()
  return (
    <div>
      <label className="flex min-h-7 items-center gap-2 justify-self-start">
        <input
          type="checkbox"
          className="size-3.5 accent-accent"
          aria-label={shortLabel}
          aria-describedby={note && id}
          checked={checked}
          disabled={disabled}
          onChange={(event) => onChange(event.target.checked)}
        />
        {label}
      </label>
      {note && (
        <p id={id} className="pl-5.5 text-small text-soft">
          {note}
        </p>
      )}
    </div>
  )
}

/** A setting that is on or off. */
export const SettingTick = ({
  form,
  change,
  of,
  ...tick
}: SettingsAccess & TickProps & { of: TickedKey }) => (
  <NotedTick {...tick} checked={form[of]} onChange={(checked) => change({ [of]: checked })} />
)
