/*
 * Reads the stored settings on mount and again after each save notice on window, and hands two of
 * them down by context. Components outside the provider get the defaults, as do those inside until
 * the first answer arrives. Call notifySettingsSaved only once the save is done, since it makes
 * the provider fetch anew.
 */
import { createContext, type ReactNode, useContext, useEffect, useState } from 'react'
import { fetchSettings } from '../data/api/settings.ts'
import { onWindowEvent, SETTINGS_SAVED_EVENT, sayOnWindow } from '../lib/windowEvents.ts'

export type LibraryPreferences = Readonly<{ autoPlayOnClick: boolean; askBeforeArchiving: boolean }>

const DEFAULT_PREFERENCES: LibraryPreferences = { autoPlayOnClick: false, askBeforeArchiving: true }

const PreferencesContext = createContext(DEFAULT_PREFERENCES)

export const usePreferences = () => useContext(PreferencesContext)

export const notifySettingsSaved = () => sayOnWindow(SETTINGS_SAVED_EVENT)
export const onSettingsSaved = (listener: () => void) => onWindowEvent(SETTINGS_SAVED_EVENT, listener)

export function PreferencesProvider({ children }: { children: ReactNode }) {
  const [preferences, setPreferences] = useState(DEFAULT_PREFERENCES)
  useEffect(() => {
    let reads = 0
    const read = async () => {
      reads += 1
      const mine = reads
      try {
        const { stored } = await fetchSettings()
        // Of two saves in a row, the first one's answer may come last.
        if (mine !== reads) return
        // A missing value ends up at its default: only a stored true turns playing on, and only a
        // stored false turns asking off.
        setPreferences({
          autoPlayOnClick: stored.autoPlayOnClick === true,
          askBeforeArchiving: stored.askBeforeArchiving !== false,
        })
      } catch {
        // They stay as they were.
      }
    }
    void read()
    return onSettingsSaved(read)
  }, [])
  return <PreferencesContext value={preferences}>{children}</PreferencesContext>
}
