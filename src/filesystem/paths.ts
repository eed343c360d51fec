import { homedir } from 'node:os'
import { join } from 'node:path'
import { currentProduct } from '../app/product.ts'

const defaultHome = join(homedir(), 'Library', 'Application Support', currentProduct().homeDirName)

/** Everything the app keeps for its user. Fixed when a process first asks; nothing read later moves it. */
export const WORKBENCH_HOME = process.env.PELLUCRANE_HOME || defaultHome

const inHome = (...names: string[]) => join(WORKBENCH_HOME, ...names)

export const WORKBENCH_INDEX_DIR = inHome('index')
export const WORKBENCH_INDEX_DB_PATH = inHome('index', 'index.sqlite')
export const WORKBENCH_LOGS_DIR = inHome('logs')
/** Rebuildable things only: removing this folder loses nothing of the user's. */
export const WORKBENCH_CACHE_DIR = inHome('cache')
export const WORKBENCH_MODELS_DIR = inHome('models')
export const WORKBENCH_BACKUPS_DIR = inHome('backups')
export const WORKBENCH_AUDIO_DIR = inHome('audio')
/** Clips and takes exist nowhere else, so they lie beside the index and never in the cache. */
export const WORKBENCH_SNIPPETS_DIR = inHome('snippets')
export const WORKBENCH_TAKES_DIR = inHome('takes')
/** Where an earlier profile is made ready to take the place of this one; there only while that goes on. */
export const WORKBENCH_RESTORE_DIR = inHome('restore')
export const CONTAINER_LIBRARY_SNAPSHOT_PATH = inHome('sync-library.json')
export const WORKBENCH_SETTINGS_PATH = inHome('settings.json')
/** Stays in the default home, since it is read to find out what the environment lacks. */
export const WORKBENCH_ENV_PATH = join(defaultHome, '.env')
