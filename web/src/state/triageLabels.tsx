/*
 * Shares the user's names for the triage tags with the components below the provider. Once
 * mounted, the provider reads the stored names, fills them up with the edition's defaults and
 * hands out both along with `rename`, whose changes come back through the same state. Outside a
 * provider the hook gives the plain defaults and a `rename` that does nothing.
 */
import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react'
import type { StoredTriageLabels } from '#shared/settings.ts'
import { triageNameDefaults } from '../data/edition.ts'
import { DEFAULT_TRIAGE_LABELS, type TriageLabels, triageLabelsWithDefaults } from '../data/triageLabels.ts'
import { useEdition } from './edition.tsx'
import { triageNames } from './triageNames.ts'

interface SharedTriageLabels {
  labels: TriageLabels
  /** What an empty name falls back to. */
  defaults: TriageLabels
  rename: (which: keyof TriageLabels, name: string) => Promise<void>
}

const TriageLabelsContext = createContext<SharedTriageLabels>({
  labels: DEFAULT_TRIAGE_LABELS,
  defaults: DEFAULT_TRIAGE_LABELS,
  rename: async () => {},
})

export const useTriageLabels = () => useContext(TriageLabelsContext)

export function TriageLabelsProvider({ children }: { children: ReactNode }) {
  const edition = useEdition()
  const [names, setNames] = useState<StoredTriageLabels>()
  // Made once in the initializer, so that the count that tells a stale answer from the newest
  // outlasts a render, and `read` stays the same for the effect.
  const [{ read, rename }] = useState(() => triageNames(setNames))
  useEffect(() => void read(), [read])
  const shared = useMemo(() => {
    const defaults = triageNameDefaults(edition, DEFAULT_TRIAGE_LABELS)
    return { labels: triageLabelsWithDefaults(names, defaults), defaults, rename }
  }, [edition, names, rename])
  return <TriageLabelsContext value={shared}>{children}</TriageLabelsContext>
}
