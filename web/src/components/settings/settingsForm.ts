import { draftFromProfile, type ProfileDraft, profileFromDraft, type UserProfile } from '#shared/profile.ts'
import {
  type SettingsResponse,
  switchesOf,
  type TranscribeBackend,
  type WhisperModel,
} from '#shared/settings.ts'
import type { saveSettings } from '../../data/api/settings.ts'
import { linkErrors, profileErrors, sameProfile } from '../../data/profileForm.ts'

/** What the controls of Settings hold. Every key but the profile is sent with each save. */
export interface SettingsForm {
  whisperModel: WhisperModel
  transcribeBackend: TranscribeBackend
  speechGateDbfs: number
  trimThresholdDbfs: number
  importFolderPath: string
  /** Has no control here, and goes back as it came. */
  deviceSyncEnabled: boolean
  appleNotesFolder: string
  appleNotesSyncEnabled: boolean
  usageAnalyticsEnabled: boolean
  diagnosticsEnabled: boolean
  preserveIncomingTitles: boolean
  syncTitlesToPhone: boolean
  autoPlayOnClick: boolean
  askBeforeArchiving: boolean
  profile: ProfileDraft
}

export const formFrom = ({ stored, effective, analytics, meta }: SettingsResponse): SettingsForm => ({
  whisperModel: effective.whisperModel,
  transcribeBackend: effective.transcribeBackend,
  speechGateDbfs: effective.speechGateDbfs,
  trimThresholdDbfs: effective.trimThresholdDbfs,
  importFolderPath: stored.importFolderPath ?? '',
  appleNotesFolder: stored.appleNotesFolder ?? '',
  appleNotesSyncEnabled: meta.appleNotesSyncEnabled,
  usageAnalyticsEnabled: analytics.usageEnabled,
  ...switchesOf(stored),
  profile: draftFromProfile(stored.profile ?? null),
})

/** Here, nobody has to say their name. */
export const draftErrors = (draft: ProfileDraft) => ({
  ...profileErrors(draft, { nameRequired: false }),
  ...linkErrors(draft),
})

/** What the profile is saved as. A field with a fault in it stays as it's stored, and keeps no other from being saved. */
function savedProfile(draft: ProfileDraft, stored: UserProfile | null = null) {
  const held = draftFromProfile(stored)
  const faulty = Object.keys(draftErrors(draft)) as (keyof ProfileDraft)[]
  return profileFromDraft({ ...draft, ...Object.fromEntries(faulty.map((key) => [key, held[key]])) })
}

export const patchFrom = (
  { profile, ...values }: SettingsForm,
  { stored }: SettingsResponse,
): Parameters<typeof saveSettings>[0] => ({
  ...values,
  importFolderPath: values.importFolderPath.trim() || null,
  appleNotesFolder: values.appleNotesFolder.trim() || null,
  profile: savedProfile(profile, stored.profile),
})

const KEYS = Object.keys as (form: SettingsForm) => (keyof SettingsForm)[]

/** Whether the form says anything that the settings don't. */
export function isUnsaved(form: SettingsForm, settings: SettingsResponse) {
  const held = formFrom(settings)
  if (KEYS(held).some((key) => key !== 'profile' && form[key] !== held[key])) return true
  const stored = settings.stored.profile ?? null
  return !sameProfile(savedProfile(form.profile, stored), stored)
}

/** What a save answers doesn't change these: a profile is kept without the empty field that the user may be about to fill. */
const TAKEN_ON_OPENING: readonly (keyof SettingsForm)[] = ['whisperModel', 'transcribeBackend', 'profile']

const withKeysOf = (form: SettingsForm, other: SettingsForm, keys: (keyof SettingsForm)[]): SettingsForm => ({
  ...form,
  ...Object.fromEntries(keys.map((key) => [key, other[key]])),
})

/** The form after a save: what was changed meanwhile stays, and is saved next. */
export function formAfterSave(now: SettingsForm, sent: SettingsForm, reply: SettingsResponse) {
  const held = formFrom(reply)
  const taken = KEYS(held).filter((key) => !TAKEN_ON_OPENING.includes(key) && now[key] === sent[key])
  return withKeysOf(now, held, taken)
}

/** Whether two forms say the same there. A profile with a link that is still empty says no more than without it. */
function isSame(one: SettingsForm, other: SettingsForm, key: keyof SettingsForm) {
  if (key !== 'profile') return one[key] === other[key]
  return sameProfile(profileFromDraft(one.profile), profileFromDraft(other.profile))
}

/** The form once another window has changed the settings: what the user is at in this one stays. */
export function formAfterNews(now: SettingsForm, held: SettingsResponse, news: SettingsResponse) {
  const [before, after] = [formFrom(held), formFrom(news)]
  const taken = KEYS(after).filter((key) => isSame(now, before, key) && !isSame(before, after, key))
  return withKeysOf(now, after, taken)
}
