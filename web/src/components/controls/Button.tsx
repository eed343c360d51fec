import type { ComponentProps } from 'react'
import { mergeClassNames } from '../../lib/classNames.ts'

const LOOKS = {
  plain: 'border border-line text-text hover:bg-raised',
  /** What most people want next. One on a screen. */
  main: 'bg-text text-ground hover:opacity-88',
  /** What can't be taken back, or takes something away. */
  danger: 'bg-danger text-on-danger hover:opacity-88',
}

/** Also for a link that looks like a button. */
export const buttonClass = (look: keyof typeof LOOKS) =>
  mergeClassNames(
    'inline-flex h-8 shrink-0 items-center justify-center gap-2 rounded-control px-3 font-medium whitespace-nowrap',
    'transition-[background-color,opacity] disabled:opacity-50',
    LOOKS[look],
  )

/** A button of the dialogs and the screens of their own. */
export function Button({
  look = 'plain',
  className,
  ...button
}: ComponentProps<'button'> & { look?: keyof typeof LOOKS }) {
  return <button type="button" {...button} className={mergeClassNames(buttonClass(look), className)} />
}
