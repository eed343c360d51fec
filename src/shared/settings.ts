import type { ApiModel } from './models.ts'
import type { UserProfile } from './profile.ts'

export const WHISPER_MODEL_OPTIONS = ['large-v3-turbo', 'small', 'base', 'tiny'] as const
export type WhisperModel = (typeof WHISPER_MODEL_OPTIONS)[number]
export const TRANSCRIBE_BACKEND_OPTIONS = ['whisper_cpp', 'whisper_local'] as const
export type TranscribeBackend = (typeof TRANSCRIBE_BACKEND_OPTIONS)[number]

/** The user's names for the two triage tags. */
export interface StoredTriageLabels {
  keepers?: string
  hold?: string
}

/** The texts that someone was asked to agree to. */
export interface ShownTerms {
  termsVersion: string
  termsUpdated: string
  privacyUpdated: string
}

export interface TermsAcceptance extends ShownTerms {
  acceptedAt: string
  appVersion: string
}

/** What the user chose; what they left alone is absent. */
export interface StoredSettings {
  whisperModel?: WhisperModel
  transcribeBackend?: TranscribeBackend
  speechGateDbfs?: number
  trimThresholdDbfs?: number
  importFolderPath?: string
  deviceSyncEnabled?: boolean
  usageAnalyticsEnabled?: boolean
  diagnosticsEnabled?: boolean
  appleNotesFolder?: string
  appleNotesSyncEnabled?: boolean
  preserveIncomingTitles?: boolean
  syncTitlesToPhone?: boolean
  autoPlayOnClick?: boolean
  askBeforeArchiving?: boolean
  phoneTitleSyncVerified?: boolean
  syncContainerPath?: string
  syncContainerEnabled?: boolean
  publishToContainer?: boolean
  publishVoiceMemoTakes?: boolean
  publishBacklog?: boolean
  profile?: UserProfile
  snapshotFolderPath?: string
  triageLabels?: StoredTriageLabels
  termsAcceptance?: TermsAcceptance
}

/** The switches that depend on nothing else, each as it is until the user says otherwise. */
export const switchesOf = (stored: StoredSettings) => ({
  deviceSyncEnabled: stored.deviceSyncEnabled === true,
  diagnosticsEnabled: stored.diagnosticsEnabled === true,
  preserveIncomingTitles: stored.preserveIncomingTitles !== false,
  syncTitlesToPhone: stored.syncTitlesToPhone === true,
  autoPlayOnClick: stored.autoPlayOnClick === true,
  askBeforeArchiving: stored.askBeforeArchiving !== false,
})

/** A null or empty value takes the key out of the file. */
export type SettingsPatch = { [Key in keyof StoredSettings]?: StoredSettings[Key] | null | '' }

/** What counts after the user's choice, the environment and the defaults. */
export interface EffectiveSettings {
  whisperModel: WhisperModel
  transcribeBackend: TranscribeBackend
  speechGateDbfs: number
  trimThresholdDbfs: number
}

/** The answer of GET and PUT `/api/settings`. */
export interface SettingsResponse {
  stored: Readonly<StoredSettings>
  effective: EffectiveSettings
  analytics: { usageEnabled: boolean }
  options: {
    whisperModels: readonly WhisperModel[]
    transcribeBackends: readonly TranscribeBackend[]
  }
  meta: {
    whisperBin: string
    whisperBinPresent: boolean
    whisperCppBin: string
    whisperCppBinPresent: boolean
    folderPickerAvailable: boolean
    appleNotesSyncEnabled: boolean
    /** The app isn't a packaged one. */
    devTools: boolean
    freshProfile: boolean
  }
  models: readonly ApiModel[]
}
