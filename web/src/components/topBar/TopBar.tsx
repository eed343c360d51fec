import type { ReactNode } from 'react'
import { AppLogo } from '../controls/AppLogo.tsx'
import { ServerNote } from './ServerNote.tsx'

/** The bar across the top of the window, with the tools of the screen below at its end. */
export function TopBar({ children }: { children: ReactNode }) {
  return (
    <header className="flex h-10 shrink-0 items-center gap-2 border-b border-line px-3">
      <AppLogo className="size-5" />
      <span className="font-semibold">Pellucrane</span>
      <ServerNote />
      {children}
    </header>
  )
}
