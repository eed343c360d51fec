import { join } from 'node:path'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { isRecord } from '../shared/isRecord.ts'

/** Which build last wrote the profile, and how far its user is with setup. Never both complete and pending. */
export interface ProfileStamp {
  appVersion: string
  schemaVersion: number
  firstUseComplete: boolean
  /** A Start over sent the profile back to setup, which only the wizard may finish. */
  firstUsePending: boolean
  writtenAt: string
}

/** Beside the settings rather than in them: it must be readable when they are not. */
export const PROFILE_STAMP_PATH = join(WORKBENCH_HOME, 'profile.json')

export function readProfileStamp(path = PROFILE_STAMP_PATH): ProfileStamp | null {
  const file = readJsonFile(path)
  if (!isRecord(file) || typeof file.schemaVersion !== 'number') return null
  return {
    appVersion: typeof file.appVersion === 'string' ? file.appVersion : 'unknown',
    schemaVersion: file.schemaVersion,
    firstUseComplete: file.firstUseComplete === true,
    firstUsePending: file.firstUsePending === true,
    writtenAt: typeof file.writtenAt === 'string' ? file.writtenAt : new Date(0).toISOString(),
  }
}

type NewStamp = Pick<ProfileStamp, 'appVersion' | 'schemaVersion'> &
  Partial<Pick<ProfileStamp, 'firstUseComplete' | 'firstUsePending'>>

/** What isn't mentioned of setup stays as it was. */
export function writeProfileStamp(stamp: NewStamp, path = PROFILE_STAMP_PATH) {
  const before = readProfileStamp(path)
  const firstUseComplete = stamp.firstUseComplete ?? before?.firstUseComplete ?? false
  const firstUsePending = !firstUseComplete && (stamp.firstUsePending ?? before?.firstUsePending ?? false)
  const next: ProfileStamp = {
    appVersion: stamp.appVersion,
    schemaVersion: stamp.schemaVersion,
    firstUseComplete,
    firstUsePending,
    writtenAt: new Date().toISOString(),
  }
  try {
    replaceJsonFile(path, next)
  } catch {
    // The next start then has less to say about this profile; no reason to keep the library shut.
  }
}
