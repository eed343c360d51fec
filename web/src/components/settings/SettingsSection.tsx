import { type ReactNode, useId } from 'react'

interface SettingsSectionProps {
  title: string
  /** The help about it. */
  helpId: string
  /** What it's for, above its controls. */
  about?: ReactNode
  children?: ReactNode
}

/** A group of controls on a panel of Settings, under a heading of its own. */
export function SettingsSection({ title, helpId, about, children }: SettingsSectionProps) {
  const id = useId()
  return (
    <section
      aria-labelledby={id}
      data-help={helpId}
      className="grid gap-3 border-line py-6 not-first:border-t"
    >
      <h2 id={id} className="font-semibold">
        {title}
      </h2>
      {about && <p className="text-soft">{about}</p>}
      {children}
    </section>
  )
}
