import type { ComponentProps } from 'react'
import { mergeClassNames } from '../../lib/classNames.ts'

/** What can't be pressed yet has no colour that calls for it. */
const SOLID = 'hover:opacity-88 active:opacity-76 off:bg-raised off:text-faint off:opacity-100'

const LOOKS = {
  plain: 'border border-line text-text hover:bg-raised active:bg-line off:bg-transparent off:opacity-50',
  /** What most people want next. One on a screen. */
  main: `bg-text text-ground ${SOLID}`,
  /** What can't be taken back, or takes something away. */
  danger: `bg-danger text-on-danger ${SOLID}`,
}

/** Also for a link that looks like a button. */
export const buttonClass = (look: keyof typeof LOOKS) =>
  mergeClassNames(
    'inline-flex h-8 shrink-0 items-center justify-center gap-2 rounded-control px-3 font-medium whitespace-nowrap',
    'transition-[background-color,opacity]',
    LOOKS[look],
  )

interface ButtonProps extends ComponentProps<'button'> {
  look?: keyof typeof LOOKS
  /** Its work isn't done yet. It can't be pressed again, but keeps the focus, which a disabled one would lose. */
  busy?: boolean
}

/** A button of the dialogs and the screens of their own. */
export function Button({ look = 'plain', busy = false, className, onClick, ...button }: ButtonProps) {
  return (
    <button
      type="button"
      {...button}
      aria-disabled={busy || undefined}
      className={mergeClassNames(buttonClass(look), className)}
      onClick={busy ? undefined : onClick}
    />
  )
}
