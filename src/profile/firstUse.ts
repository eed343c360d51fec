import { readPackageVersion } from '../app/buildInfo.ts'
import { CURRENT_SCHEMA_VERSION } from '../database/migrations.ts'
import { logger } from '../diagnostics/logger.ts'
import { isModelDownloaded, LOCAL_TITLE_MODEL_SPEC } from '../runtime/models.ts'
import { readSettings } from '../settings/settings.ts'
import { type FirstUseInputs, firstUseNeeded } from '../shared/firstUse.ts'
import { isProfileComplete } from '../shared/profile.ts'
import { whisperPresent } from '../transcription/whisperPresent.ts'
import { syncedStoreExists } from '../voice-memos/syncedStore.ts'
import { PROFILE_STAMP_PATH, readProfileStamp, writeProfileStamp } from './stamp.ts'

export const readFirstUseInputs = (): FirstUseInputs => ({
  nameOk: isProfileComplete(readSettings().profile ?? null),
  fdaOk: syncedStoreExists(),
  whisperReady: whisperPresent(),
  titleReady: isModelDownloaded(LOCAL_TITLE_MODEL_SPEC.id),
})

export const isFirstUseComplete = (stampPath = PROFILE_STAMP_PATH) =>
  readProfileStamp(stampPath)?.firstUseComplete ?? false

function markFirstUse(state: 'complete' | 'pending', stampPath: string) {
  writeProfileStamp(
    {
      appVersion: readPackageVersion(),
      schemaVersion: CURRENT_SCHEMA_VERSION,
      firstUseComplete: state === 'complete',
      firstUsePending: state === 'pending',
    },
    stampPath,
  )
  logger.info(`first_use.${state}`)
}

export const markFirstUseComplete = (stampPath = PROFILE_STAMP_PATH) => markFirstUse('complete', stampPath)

/** After a Start over; the profile is then in setup however complete it looks. */
export const markFirstUsePending = (stampPath = PROFILE_STAMP_PATH) => markFirstUse('pending', stampPath)

/**
 * Whether setup counts as finished. Who used the app before the stamp told of setup is past it, and must not be sent
 * through the wizard.
 */
export function ensureFirstUseStamped(stampPath = PROFILE_STAMP_PATH, inputs = readFirstUseInputs()) {
  const stamp = readProfileStamp(stampPath)
  if (stamp?.firstUseComplete) return true
  if (stamp?.firstUsePending || firstUseNeeded(inputs)) return false
  logger.info('first_use.stamped_existing_profile')
  markFirstUseComplete(stampPath)
  return true
}
