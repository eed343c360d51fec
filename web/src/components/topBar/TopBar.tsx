import type { ReactNode } from 'react'
import { BrandMenu } from './BrandMenu.tsx'
import { ServerNote } from './ServerNote.tsx'

interface TopBarProps {
  helpId: 'notebook-top-bar' | 'settings-top-bar'
  /** What its menu leads to would open unseen. */
  brandHidden?: boolean
  children: ReactNode
}

/** The bar across the top of the window, with the tools of the screen below at its end. */
export const TopBar = ({ helpId, brandHidden = false, children }: TopBarProps) => (
  <header data-help={helpId} className="flex h-10 shrink-0 items-center gap-2 border-b border-line px-3">
    {!brandHidden && <BrandMenu helpId={`${helpId}/pellucrane-menu`} />}
    <ServerNote />
    {children}
  </header>
)
