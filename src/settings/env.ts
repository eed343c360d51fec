import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isProductionMode } from '../app/productionMode.ts'
import { WORKBENCH_ENV_PATH } from '../filesystem/paths.ts'
import { repoRoot } from '../filesystem/repoRoot.ts'
import { ADDRESSES } from '../shared/buildSettings.ts'
import { DEFAULT_SETTINGS, getEffectiveSettings } from './settings.ts'

export const DEFAULT_SPEECH_GATE_DBFS = DEFAULT_SETTINGS.speechGateDbfs

/** Home and product are fixed before any file is read; set later, they'd send child processes to another home. */
const FIXED_BEFORE_FILES = ['PELLUCRANE_HOME', 'PELLUCRANE_APP']

const unquoted = (value: string) => /^(["'])([\s\S]*)\1$/.exec(value)?.[2] ?? value

/** Adds the variables of a `.env` file to those of the process, never replacing one that is set. */
export function loadEnvFile(path: string, env = process.env) {
  if (!existsSync(path)) return
  for (const line of readFileSync(path, 'utf8').split('\n')) {
    const text = line.trim()
    const equals = text.indexOf('=')
    if (text.startsWith('#') || equals < 0) continue
    const key = text.slice(0, equals).trim()
    if (key && !FIXED_BEFORE_FILES.includes(key)) env[key] ??= unquoted(text.slice(equals + 1).trim())
  }
}

/**
 * Reads the `.env` of the source tree and that of the app's home. Not for a launch as a new user: a developer's own keys and
 * choices would leak into it.
 */
export function loadLocalEnv(path = join(repoRoot(import.meta.url), '.env'), env = process.env) {
  if (env.PELLUCRANE_FRESH_PROFILE === '1') return
  loadEnvFile(path, env)
  if (path !== WORKBENCH_ENV_PATH) loadEnvFile(WORKBENCH_ENV_PATH, env)
}

const DEVELOPMENT_CONTROL_PLANE = 'http://127.0.0.1:8080'

export function controlPlaneBaseUrl(env = process.env) {
  const asked = env.PELLUCRANE_API_BASE?.replace(/\/$/, '')
  return asked || (isProductionMode(env) ? ADDRESSES.controlPlane : DEVELOPMENT_CONTROL_PLANE)
}

export const whisperModel = () => getEffectiveSettings().whisperModel
export const transcribeBackend = () => getEffectiveSettings().transcribeBackend
export const speechGateDbfs = () => getEffectiveSettings().speechGateDbfs
export const trimThresholdDbfs = () => getEffectiveSettings().trimThresholdDbfs

export const whisperBin = () => process.env.WHISPER_BIN || '/opt/homebrew/bin/whisper'
