import { clsx } from 'clsx'
import type { ComponentProps } from 'react'

interface NotebookButtonProps extends ComponentProps<'button'> {
  /** How it's drawn; `memo` is a row of the list. */
  variant?: 'ghost' | 'memo' | 'tool' | 'chip' | undefined
  size?: 'icon' | 'sm' | undefined
  /** Whether its label shows as a tooltip; a `brief` one goes by itself. */
  tip?: boolean | 'brief' | undefined
  tipLabel?: string | undefined
  tipHideMs?: number | undefined
}

/** A button of the notebook. An icon alone says what it does by a tooltip, which the notebook's one tooltip layer draws. */
export function NotebookButton({
  variant = 'ghost',
  size,
  className,
  type = 'button',
  title,
  tip = true,
  tipLabel,
  tipHideMs = 1500,
  ...button
}: NotebookButtonProps) {
  const label = button['aria-label']
  const wantsTip = tip !== false && (size === 'icon' || Boolean(title && label))
  const tipText = wantsTip ? tipLabel || title || label : undefined
  return (
    <button
      {...button}
      type={type}
      className={clsx(
        'nb-btn',
        variant === 'memo' ? 'memo-row' : `v-${variant}`,
        size && `size-${size}`,
        className,
      )}
      data-tip={tipText}
      data-tip-hide={tipText && tip === 'brief' ? tipHideMs : undefined}
      // A disabled button gets no pointer events, so the layer can't see it; and a working one shows one tip, not two.
      title={!tipText || button.disabled ? title : undefined}
    />
  )
}
