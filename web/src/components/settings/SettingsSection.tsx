import type { LucideIcon } from 'lucide-react'
import { type ReactNode, useId } from 'react'

interface SettingsSectionProps {
  title: string
  Icon?: LucideIcon
  /** The help about it. */
  helpId: string
  /** What it's for, above its controls. */
  about?: ReactNode
  children?: ReactNode
}

/** A group of controls on a panel of Settings, under a heading of its own. */
export function SettingsSection({ title, Icon, helpId, about, children }: SettingsSectionProps) {
  const id = useId()
  return (
    <section
      aria-labelledby={id}
      data-help={helpId}
      className="grid grid-cols-1 gap-2 border-line py-5 not-first:border-t"
    >
      <h2 id={id} className="flex items-center gap-2 font-semibold">
        {Icon && <Icon aria-hidden className="size-4 text-soft" />}
        {title}
      </h2>
      {about && <p className="text-soft">{about}</p>}
      {children}
    </section>
  )
}
