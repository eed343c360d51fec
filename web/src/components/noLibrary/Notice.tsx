import type { ReactNode } from 'react'
import { AppLogo } from '../controls/AppLogo.tsx'

interface NoticeProps {
  heading: string
  hasLogo?: boolean
  /** What the user can do about it. */
  actions: ReactNode
  /** Below them, about the last one. */
  note?: string
  children: ReactNode
}

/** A screen that stands where the library would, and says why. */
export function Notice({ heading, hasLogo = false, actions, note, children }: NoticeProps) {
  return (
    <main className="grid h-full place-content-center justify-items-center gap-3 overflow-auto p-6 text-center">
      {hasLogo && <AppLogo className="mb-1 size-12" />}
      <h1 className="max-w-lg text-balance text-title font-semibold">{heading}</h1>
      <div className="max-w-md text-pretty text-soft select-text">{children}</div>
      <div className="mt-2 flex gap-2">{actions}</div>
      {note && <p className="max-w-sm text-pretty text-small text-faint">{note}</p>}
    </main>
  )
}
