import { copyFileSync, existsSync, readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { logger } from '../diagnostics/logger.ts'
import { holdLock } from '../filesystem/holdLock.ts'
import { fileStamp, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_SETTINGS_PATH } from '../filesystem/paths.ts'
import { recommendedModelIdForMachine } from '../runtime/models.ts'
import { isRecord } from '../shared/isRecord.ts'
import { validateProfile } from '../shared/profile.ts'
import {
  type EffectiveSettings,
  type SettingsPatch,
  type StoredSettings,
  type StoredTriageLabels,
  TRANSCRIBE_BACKEND_OPTIONS,
  WHISPER_MODEL_OPTIONS,
} from '../shared/settings.ts'
import { parseTermsAcceptance } from './terms.ts'

export const TRIAGE_LABEL_MAX_LENGTH = 24

export const DEFAULT_SETTINGS: EffectiveSettings = {
  whisperModel: 'large-v3-turbo',
  transcribeBackend: 'whisper_cpp',
  // Between a radio in the next room, about -50 in the speech band, and a take of speech or singing, about -25.
  speechGateDbfs: -45,
  trimThresholdDbfs: -40,
}

/** Halves go up, so -45.25 is -45.2. */
export const roundDbfs1 = (value: number) => Math.round(value * 10) / 10

const oneOf =
  <Option extends string>(options: readonly Option[]) =>
  (value: unknown): Option | null =>
    options.find((option) => option === value) ?? null

const asLevel = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? roundDbfs1(value) : null
const asSwitch = (value: unknown) => (typeof value === 'boolean' ? value : null)
const asText = (value: unknown) => (typeof value === 'string' ? value.trim() || null : null)

export function normalizeImportFolderPath(value: unknown) {
  const path = asText(value)
  if (path === null) return null
  return resolve(path === '~' || path.startsWith('~/') ? join(homedir(), path.slice(1)) : path)
}
export const normalizeSyncContainerPath = normalizeImportFolderPath
export const normalizeAppleNotesFolder = asText

function normalizeTriageLabels(value: unknown): StoredTriageLabels | null {
  if (!isRecord(value)) return null
  const keepers = asText(value.keepers)?.slice(0, TRIAGE_LABEL_MAX_LENGTH)
  const hold = asText(value.hold)?.slice(0, TRIAGE_LABEL_MAX_LENGTH)
  return keepers || hold ? { ...(keepers && { keepers }), ...(hold && { hold }) } : null
}

function asProfile(value: unknown) {
  const check = validateProfile(value)
  return check.ok ? check.profile : null
}

type Checks = { [Key in keyof StoredSettings]-?: (value: unknown) => StoredSettings[Key] | null }

/** Every key the file may hold, in the file's order, with what it accepts. */
const CHECKS: Checks = {
  whisperModel: oneOf(WHISPER_MODEL_OPTIONS),
  transcribeBackend: oneOf(TRANSCRIBE_BACKEND_OPTIONS),
  speechGateDbfs: asLevel,
  trimThresholdDbfs: asLevel,
  importFolderPath: normalizeImportFolderPath,
  deviceSyncEnabled: asSwitch,
  usageAnalyticsEnabled: asSwitch,
  diagnosticsEnabled: asSwitch,
  appleNotesFolder: normalizeAppleNotesFolder,
  appleNotesSyncEnabled: asSwitch,
  preserveIncomingTitles: asSwitch,
  syncTitlesToPhone: asSwitch,
  autoPlayOnClick: asSwitch,
  askBeforeArchiving: asSwitch,
  phoneTitleSyncVerified: asSwitch,
  syncContainerPath: normalizeSyncContainerPath,
  syncContainerEnabled: asSwitch,
  publishToContainer: asSwitch,
  publishVoiceMemoTakes: asSwitch,
  publishBacklog: asSwitch,
  profile: asProfile,
  snapshotFolderPath: normalizeImportFolderPath,
  triageLabels: normalizeTriageLabels,
  termsAcceptance: parseTermsAcceptance,
}

export function parseSettings(raw: unknown): StoredSettings {
  if (!isRecord(raw)) return {}
  const kept = Object.entries(CHECKS).map(([key, check]) => [key, check(raw[key])] as const)
  return Object.fromEntries(kept.filter(([, value]) => value !== null)) as StoredSettings
}

/** Deeply frozen, since every caller is given the same record. */
function frozen<T extends object>(value: T): T {
  for (const inner of Object.values(value)) if (typeof inner === 'object' && inner !== null) frozen(inner)
  return Object.freeze(value)
}

interface Reading {
  settings: Readonly<StoredSettings>
  /** Null while there is no file; undefined where it isn't known. */
  stamp: string | null | undefined
  /** The file is there but no JSON; the next write keeps a copy of it. */
  broken?: true
}

let cache: Reading | undefined

function read(): Reading {
  const stamp = fileStamp(WORKBENCH_SETTINGS_PATH)
  if (cache?.stamp === stamp) return cache
  if (stamp === null) {
    cache = { settings: frozen({}), stamp }
    return cache
  }
  const text = readFileSync(WORKBENCH_SETTINGS_PATH, 'utf8')
  try {
    cache = { settings: frozen(parseSettings(JSON.parse(text))), stamp }
  } catch {
    cache = { settings: frozen({}), stamp, broken: true }
  }
  return cache
}

/** The user's choices as they are now, whichever process wrote them last. */
export function readSettings(): Readonly<StoredSettings> {
  try {
    return read().settings
  } catch {
    // A passing read error must not turn on what the user turned off.
    return cache?.settings ?? {}
  }
}

/** The user's choices, or null while nobody knows them: the file is there, but it can't be read or is no JSON. */
export function readKnownSettings() {
  try {
    const { settings, broken } = read()
    return broken ? null : settings
  } catch {
    return null
  }
}

const LOCK_WAIT_MS = 5000

/**
 * Lays a patch over the file as it is now, while no other process does. A file that can't be read makes this throw:
 * written over, it would lose the profile and every choice in it.
 */
export function writeSettings(patch: SettingsPatch): Readonly<StoredSettings> {
  const unlock = holdLock(`${WORKBENCH_SETTINGS_PATH}.lock`, LOCK_WAIT_MS)
  if (!unlock) throw new Error('The settings are being changed elsewhere. Try again.')
  try {
    return replaceSettings(patch)
  } finally {
    unlock()
  }
}

/** Each may hold choices that the others lack, so none takes another's place. */
function keepBrokenFile() {
  let copy = `${WORKBENCH_SETTINGS_PATH}.unreadable`
  for (let n = 2; existsSync(copy); n++) copy = `${WORKBENCH_SETTINGS_PATH}.unreadable-${n}`
  copyFileSync(WORKBENCH_SETTINGS_PATH, copy)
  logger.warn('settings.unreadable', { copy })
}

function replaceSettings(patch: SettingsPatch) {
  const { settings: current, broken } = read()
  const names = isRecord(patch.triageLabels) && {
    triageLabels: { ...current.triageLabels, ...patch.triageLabels },
  }
  // Nobody knows any more whether the user had said no, so nothing is counted until they say yes.
  const choices = broken ? { ...current, usageAnalyticsEnabled: false } : current
  const next = frozen(parseSettings({ ...choices, ...patch, ...names }))
  if (broken) keepBrokenFile()
  replaceJsonFile(WORKBENCH_SETTINGS_PATH, next)
  // Without the file's stamp, which may already be that of another process's write: the next read looks again.
  cache = { settings: next, stamp: undefined }
  return next
}

/** For callers that replaced or removed the file themselves. */
export function resetSettingsCache() {
  cache = undefined
}

/** Follows this machine's memory; a small Mac can't hold the large model beside the song. */
export const defaultWhisperModelForMachine = () =>
  oneOf(WHISPER_MODEL_OPTIONS)(recommendedModelIdForMachine()) ?? DEFAULT_SETTINGS.whisperModel

function levelFromEnvironment(text: string | undefined) {
  const level = Number.parseFloat(text ?? '')
  return Number.isFinite(level) ? roundDbfs1(level) : null
}

export function getEffectiveSettings(env = process.env): EffectiveSettings {
  const stored = readSettings()
  return {
    whisperModel:
      stored.whisperModel ??
      oneOf(WHISPER_MODEL_OPTIONS)(env.WHISPER_MODEL) ??
      defaultWhisperModelForMachine(),
    transcribeBackend:
      stored.transcribeBackend ??
      oneOf(TRANSCRIBE_BACKEND_OPTIONS)(env.TITLE_TRANSCRIBE_BACKEND?.toLowerCase()) ??
      DEFAULT_SETTINGS.transcribeBackend,
    speechGateDbfs:
      stored.speechGateDbfs ??
      levelFromEnvironment(env.TRANSCRIBE_GATE_DBFS) ??
      DEFAULT_SETTINGS.speechGateDbfs,
    trimThresholdDbfs:
      stored.trimThresholdDbfs ??
      levelFromEnvironment(env.TRIM_THRESHOLD_DBFS) ??
      DEFAULT_SETTINGS.trimThresholdDbfs,
  }
}
