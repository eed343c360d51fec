import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react'
import { isProfileComplete } from '#shared/profile.ts'
import { type StoredSettings, switchesOf } from '#shared/settings.ts'
import { triageNameDefaults } from '../data/edition.ts'
import { DEFAULT_TRIAGE_LABELS, type TriageLabels, triageLabelsWithDefaults } from '../data/triage.ts'
import { onWindowEvent, SETTINGS_SAVED_EVENT, sayOnWindow } from '../data/windowEvents.ts'
import { useEdition } from './edition.tsx'
import { followSettings } from './followSettings.ts'

interface SharedSettings {
  /** Empty until they have been read, which reads as the defaults. */
  stored: StoredSettings
  renameTriage: (which: keyof TriageLabels, name: string) => Promise<void>
}

const SettingsContext = createContext<SharedSettings>({ stored: {}, renameTriage: async () => {} })

/** To be called after settings were saved, so that all of the window follows them. */
export const notifySettingsSaved = () => sayOnWindow(SETTINGS_SAVED_EVENT)
export const onSettingsSaved = (listener: () => void) => onWindowEvent(SETTINGS_SAVED_EVENT, listener)

/** The window's one reader of the user's settings. */
export function SettingsProvider({ children }: { children: ReactNode }) {
  const [stored, setStored] = useState<StoredSettings>({})
  const [{ read, rename }] = useState(() => followSettings(setStored))
  useEffect(() => {
    void read()
    return onSettingsSaved(read)
  }, [read])
  const shared = useMemo(() => ({ stored, renameTriage: rename }), [stored, rename])
  return <SettingsContext value={shared}>{children}</SettingsContext>
}

export function usePreferences() {
  const { autoPlayOnClick, askBeforeArchiving } = switchesOf(useContext(SettingsContext).stored)
  return { autoPlayOnClick, askBeforeArchiving }
}

/** Whether those who get a link are told who sends it. */
export const useHasName = () => isProfileComplete(useContext(SettingsContext).stored.profile ?? null)

/** Where the user can be answered, if they have said so. */
export const useOwnEmail = () => useContext(SettingsContext).stored.profile?.email ?? null

/** What the two triage tags are called, what an empty name falls back to, and how to rename one. */
export function useTriageLabels() {
  const { stored, renameTriage: rename } = useContext(SettingsContext)
  const defaults = triageNameDefaults(useEdition(), DEFAULT_TRIAGE_LABELS)
  return { labels: triageLabelsWithDefaults(stored.triageLabels, defaults), defaults, rename }
}
