import { BETA_SCOPE } from '../data/betaScope.ts'
import {
  onWindowEvent,
  SETTINGS_TAB_EVENT,
  SETTINGS_TAB_SHOWN_EVENT,
  sayOnWindow,
} from '../data/windowEvents.ts'
import { readStored, writeStored } from '../lib/storage.ts'

const ALL_TABS = [
  { id: 'general', label: 'General', shown: true },
  { id: 'sync', label: 'Sync', shown: true },
  { id: 'archive', label: 'Archive', shown: true },
  { id: 'backups', label: 'Backups', shown: true },
  { id: 'privacy', label: 'Privacy', shown: true },
  { id: 'advanced', label: 'Advanced', shown: BETA_SCOPE.advancedTab },
  { id: 'about', label: 'About', shown: true },
] as const

export type SettingsTab = (typeof ALL_TABS)[number]['id']

export const SETTINGS_TABS: readonly Readonly<{ id: SettingsTab; label: string }>[] = ALL_TABS.filter(
  ({ shown }) => shown,
).map(({ id, label }) => ({ id, label }))

const SETTINGS_TAB_KEY = 'pellucrane.settingsTab'

let requested: SettingsTab | null = null
let lastShown: SettingsTab | null = null

/** A remembered tab may be one that this version doesn't show. */
export const knownSettingsTab = (text: string | null): SettingsTab | null =>
  SETTINGS_TABS.find(({ id }) => id === text)?.id ?? null

/** The tab that an arrow key moves to; the first and the last have none beyond them. */
export function adjacentSettingsTab(id: SettingsTab, step: 1 | -1): SettingsTab {
  const at = SETTINGS_TABS.findIndex((tab) => tab.id === id)
  const next = SETTINGS_TABS[Math.min(Math.max(at + step, 0), SETTINGS_TABS.length - 1)]
  return at < 0 ? 'general' : (next?.id ?? id)
}

export const storedSettingsTab = () => knownSettingsTab(readStored(SETTINGS_TAB_KEY))
export const storeSettingsTab = (id: SettingsTab) => writeStored(SETTINGS_TAB_KEY, id)

export const initialSettingsTab = () => requested ?? storedSettingsTab() ?? 'general'

/** Settings opens on this tab, or goes to it when it's open. */
export function requestSettingsTab(id: SettingsTab) {
  requested = id
  sayOnWindow(SETTINGS_TAB_EVENT)
}

export function takeSettingsTabRequest() {
  const request = requested
  requested = null
  return request
}

export const onSettingsTabRequest = (handler: () => void) => onWindowEvent(SETTINGS_TAB_EVENT, handler)

export function notifySettingsTabShown(id: SettingsTab) {
  if (id === lastShown) return
  lastShown = id
  sayOnWindow(SETTINGS_TAB_SHOWN_EVENT)
}

export const shownSettingsTab = () => lastShown ?? initialSettingsTab()
export const onSettingsTabShown = (handler: () => void) => onWindowEvent(SETTINGS_TAB_SHOWN_EVENT, handler)
