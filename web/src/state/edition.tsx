import { createContext, type ReactNode, useContext, useEffect, useState, useSyncExternalStore } from 'react'
import type { Edition } from '#shared/edition.ts'
import { fetchEdition } from '../data/api/startup.ts'
import { appName, storeAppName } from '../data/appName.ts'
import { readStoredEdition, storeEdition } from '../data/edition.ts'

const EditionContext = createContext<Edition | null>(null)

export function EditionProvider({ children }: { children: ReactNode }) {
  const [edition, setEdition] = useState(readStoredEdition)
  useEffect(() => {
    fetchEdition().then(
      (answered) => {
        setEdition(answered.edition)
        storeEdition(answered.edition)
        storeAppName(answered.appName)
      },
      () => {}, // The one of the last start is the best guess then.
    )
  }, [])
  return <EditionContext value={edition}>{children}</EditionContext>
}

/** Null until it's known, which reads as the music edition. */
export const useEdition = () => useContext(EditionContext)

export const useAppName = () => useSyncExternalStore(appName.subscribe, appName.get)
