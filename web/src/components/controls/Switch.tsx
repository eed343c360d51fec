/*
 * Draws an on/off button that keeps no state of its own: a click reports the opposite of
 * `checked`, and the look changes once the caller passes the new value.
 */
import type { ComponentProps } from 'react'
import { mergeClassNames } from '../../lib/classNames.ts'

/**
 * Without the attributes that the switch sets itself, so that a caller can't contradict them.
 */
type SwitchProps = Omit<ComponentProps<'button'>, 'type' | 'role' | 'aria-checked' | 'children'> & {
  checked: boolean
  onCheckedChange: (checked: boolean) => void
}

export function Switch({ checked, onCheckedChange, className, onClick, ...rest }: SwitchProps) {
  return (
    <button
      {...rest}
      type="button"
      role="switch"
      aria-checked={checked}
      onClick={(event) => {
        // The caller's own handler runs first and can stop the change with preventDefault.
        onClick?.(event)
        if (!event.defaultPrevented) onCheckedChange(!checked)
      }}
      className={mergeClassNames(
        // The hand needs more room than the eye.
        'relative inline-flex h-5 w-9 shrink-0 items-center rounded-full p-0.5 transition-colors',
        'after:absolute after:-inset-1',
        'disabled:pointer-events-none disabled:opacity-50',
        checked ? 'bg-accent' : 'bg-raised inset-ring inset-ring-faint',
        className,
      )}
    >
      <span
        className={mergeClassNames(
          'size-4 rounded-full transition-transform',
          checked ? 'translate-x-4 bg-on-accent' : 'bg-faint',
        )}
      />
    </button>
  )
}
