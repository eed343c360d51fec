import { type StoredSettings, switchesOf } from '../shared/settings.ts'
import { readKnownSettings, readSettings, writeSettings } from './settings.ts'

// Each switch reads the settings afresh, so a change counts from the next thing done.

/** Off as well while nobody knows whether the user said no. */
export function isUsageAnalyticsEnabled() {
  const settings = readKnownSettings()
  return settings !== null && settings.usageAnalyticsEnabled !== false
}
export const isDiagnosticsEnabled = () => switchesOf(readSettings()).diagnosticsEnabled
export const isPreserveIncomingTitlesEnabled = () => switchesOf(readSettings()).preserveIncomingTitles
export const isSyncTitlesToPhoneEnabled = () => switchesOf(readSettings()).syncTitlesToPhone
export const isPhoneTitleSyncBatchEnabled = () => readSettings().phoneTitleSyncVerified === true

/** Choosing a folder turns Notes on, unless the user said otherwise. */
export const isAppleNotesSyncEnabled = (settings: StoredSettings = readSettings()) =>
  settings.appleNotesSyncEnabled ?? Boolean(settings.appleNotesFolder?.trim())
export const isPublishToContainerEnabled = (settings: StoredSettings = readSettings()) =>
  settings.publishToContainer !== false
export const isPublishBacklogEnabled = (settings: StoredSettings = readSettings()) =>
  settings.publishBacklog !== false
export const isPublishVoiceMemoTakesEnabled = (settings: StoredSettings = readSettings()) =>
  settings.publishVoiceMemoTakes !== false

export function markPhoneTitleSyncVerified() {
  if (!isPhoneTitleSyncBatchEnabled()) writeSettings({ phoneTitleSyncVerified: true })
}
