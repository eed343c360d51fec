/*
 * Draws an effect's header with its on/off switch and, if it has settings, a body that the name
 * folds out. The switch belongs to the caller through `on` and `onChange`, while the folding is
 * local state. Neither affects the other: an effect that is off can still be opened.
 */
import { ChevronDown, type LucideIcon } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { Switch } from '../controls/Switch.tsx'

interface EffectSectionProps {
  Icon: LucideIcon
  title: string
  on: boolean
  onChange: (on: boolean) => void
  /** What it can be set to, folded away at first. */
  children?: ReactNode
}

/** One kind of effect, with its switch. */
export function EffectSection({ Icon, title, on, onChange, children }: EffectSectionProps) {
  // Ties the button to its body for screen readers, and stays unique with several sections on a
  // page.
  const id = useId()
  const [isExpanded, setExpanded] = useState(false)
  const name = (
    <>
      <Icon size={16} />
      {title}
    </>
  )
  // The body is hidden, not unmounted, so the controls inside keep their state when folded.
  return (
    <section className="effect">
      <header className="effect-header">
        {children ? (
          <button
            type="button"
            className="effect-name"
            aria-expanded={isExpanded}
            aria-controls={id}
            onClick={() => setExpanded(!isExpanded)}
          >
            {name}
            <ChevronDown size={16} className="effect-chevron" />
          </button>
        ) : (
          <span className="effect-name">{name}</span>
        )}
        <Switch aria-label={title} checked={on} onCheckedChange={onChange} />
      </header>
      {children && (
        <div id={id} hidden={!isExpanded} className="effect-body">
          {children}
        </div>
      )}
    </section>
  )
}
