import type { ComponentProps } from 'react'

/** A small thing to do beside what it's about, drawn like a link. */
export const TextButton = (button: ComponentProps<'button'>) => (
  <button type="button" className="min-h-7 text-accent underline disabled:opacity-50" {...button} />
)
