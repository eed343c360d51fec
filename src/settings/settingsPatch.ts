import { accessSync, constants, statSync } from 'node:fs'
import { isRecord } from '../shared/isRecord.ts'
import { validateProfile } from '../shared/profile.ts'
import { numberFrom } from '../shared/sentNumber.ts'
import { type SettingsPatch, TRANSCRIBE_BACKEND_OPTIONS, WHISPER_MODEL_OPTIONS } from '../shared/settings.ts'
import { normalizeImportFolderPath, readSettings, roundDbfs1 } from './settings.ts'
import { stampTermsAcceptance, type TermsStamp } from './terms.ts'

type Checked = { ok: true; value: unknown } | { ok: false; error: string }
type Check = (value: unknown, key: keyof SettingsPatch, stamp: TermsStamp) => Checked

const take = (value: unknown): Checked => ({ ok: true, value })
const refuse = (error: string): Checked => ({ ok: false, error })

const oneOf =
  (options: readonly unknown[]): Check =>
  (value, key) =>
    options.includes(value) ? take(value) : refuse(`${key} must be one of: ${options.join(', ')}`)

const level =
  (hint = ''): Check =>
  (value, key) => {
    const dbfs = numberFrom(value)
    return dbfs >= -80 && dbfs <= 0
      ? take(roundDbfs1(dbfs))
      : refuse(`${key} must be a number between -80 and 0${hint}`)
  }

const onOff: Check = (value, key) =>
  typeof value === 'boolean' ? take(value) : refuse(`${key} must be a boolean`)

const textOrNull: Check = (value, key) =>
  value === null || typeof value === 'string' ? take(value) : refuse(`${key} must be a string or null`)

function isReadable(path: string) {
  try {
    accessSync(path, constants.R_OK)
    return true
  } catch {
    return false
  }
}

const folder: Check = (value, key, stamp) => {
  const path = normalizeImportFolderPath(value)
  if (path === null) return textOrNull(value, key, stamp)
  // A cloud drive may be away just now, and what is sent along has nothing to do with it.
  if (path === readSettings()[key]) return take(path)
  if (!isReadable(path)) return refuse(`${key} does not exist or is not readable: ${path}`)
  return statSync(path).isDirectory() ? take(path) : refuse(`${key} is not a directory: ${path}`)
}

const triageLabels: Check = (value) =>
  isRecord(value) &&
  Object.entries(value).every(
    ([name, label]) => ['keepers', 'hold'].includes(name) && typeof label === 'string',
  )
    ? take(value)
    : refuse('triageLabels takes names for keepers and hold, as text')

const termsAcceptance: Check = (value, _key, stamp) => {
  const accepted = value === null ? null : stampTermsAcceptance(value, stamp)
  return value === null || accepted
    ? take(accepted)
    : refuse('termsAcceptance names termsVersion, termsUpdated and privacyUpdated')
}

const profile: Check = (value) => {
  const checked = validateProfile(value)
  return checked.ok ? take(checked.profile) : checked
}

/** How what a page sends is checked, in the order in which faults are told; null for what no page may change. */
const CHECKS: Record<keyof SettingsPatch, Check | null> = {
  triageLabels,
  whisperModel: oneOf(WHISPER_MODEL_OPTIONS),
  transcribeBackend: oneOf(TRANSCRIBE_BACKEND_OPTIONS),
  speechGateDbfs: level(),
  trimThresholdDbfs: level(' (1 decimal, e.g. -20.1)'),
  importFolderPath: folder,
  deviceSyncEnabled: onOff,
  usageAnalyticsEnabled: onOff,
  diagnosticsEnabled: onOff,
  appleNotesFolder: textOrNull,
  appleNotesSyncEnabled: onOff,
  preserveIncomingTitles: onOff,
  syncTitlesToPhone: onOff,
  autoPlayOnClick: onOff,
  askBeforeArchiving: onOff,
  syncContainerPath: folder,
  syncContainerEnabled: onOff,
  snapshotFolderPath: folder,
  termsAcceptance,
  profile,
  phoneTitleSyncVerified: null,
  publishToContainer: null,
  publishVoiceMemoTakes: null,
  publishBacklog: null,
}

/** The changes to write, or the first fault in what was sent. Keys that a page can't change are ignored. */
export function checkSettingsPatch(sent: Record<string, unknown>, stamp: TermsStamp) {
  const patch: [string, unknown][] = []
  for (const [key, check] of Object.entries(CHECKS) as [keyof SettingsPatch, Check | null][]) {
    if (!check || !(key in sent)) continue
    const checked = check(sent[key], key, stamp)
    if (!checked.ok) return checked
    patch.push([key, checked.value])
  }
  return { ok: true, patch: Object.fromEntries(patch) as SettingsPatch } as const
}
