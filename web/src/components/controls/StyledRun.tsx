import type { ReactNode } from 'react'
import type { HelpRun } from '../../data/inlineMarks.ts'

interface StyledRunProps {
  run: HelpRun
  /** The class of what is bold. */
  bold?: string | undefined
  /** In place of the bare words. */
  children?: ReactNode
}

/** A run of marked words as it looks. */
export function StyledRun({ run, bold, children = run.text }: StyledRunProps) {
  const underlined = run.underline ? <u>{children}</u> : children
  const slanted = run.italic ? <em>{underlined}</em> : underlined
  return run.bold ? <strong className={bold}>{slanted}</strong> : slanted
}
