import { SYNC_IDENTITY_PATH } from '../container/identity.ts'
import {
  CONTAINER_LIBRARY_SNAPSHOT_PATH,
  WORKBENCH_AUDIO_DIR,
  WORKBENCH_INDEX_DB_PATH,
  WORKBENCH_SETTINGS_PATH,
  WORKBENCH_SNIPPETS_DIR,
  WORKBENCH_TAKES_DIR,
} from '../filesystem/paths.ts'
import { TELEMETRY_STATE_PATH } from '../telemetry/counters.ts'

// All of the profile that can't be made again, by its names in a snapshot.

export const INDEX_NAME = 'index/index.sqlite'
export const SETTINGS_NAME = 'settings.json'
export const LIBRARY_SNAPSHOT_NAME = 'sync-library.json'
export const IDENTITY_NAME = 'sync-identity.json'

export const profileFiles: readonly [name: string, path: string][] = [
  [SETTINGS_NAME, WORKBENCH_SETTINGS_PATH],
  [IDENTITY_NAME, SYNC_IDENTITY_PATH],
  [LIBRARY_SNAPSHOT_NAME, CONTAINER_LIBRARY_SNAPSHOT_PATH],
  ['telemetry.json', TELEMETRY_STATE_PATH],
]

/** Sound that exists nowhere else: the phone's, clips, and takes. */
export const PROFILE_TREES = {
  audio: WORKBENCH_AUDIO_DIR,
  snippets: WORKBENCH_SNIPPETS_DIR,
  takes: WORKBENCH_TAKES_DIR,
}

export const PROFILE_PARTS: readonly [name: string, path: string][] = [
  [INDEX_NAME, WORKBENCH_INDEX_DB_PATH],
  ...profileFiles,
  ...Object.entries(PROFILE_TREES),
]
