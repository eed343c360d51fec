import { homedir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const ROOT = fileURLToPath(new URL('../..', import.meta.url))
export const isMac = process.platform === 'darwin'

/** What takes long to build lies here, outside the checkout, so that the next clone finds it ready. */
export const CACHE = isMac
  ? join(homedir(), 'Library', 'Caches', 'pellucrane-setup')
  : join(process.env.XDG_CACHE_HOME || join(homedir(), '.cache'), 'pellucrane-setup')

export const inRoot = (...names) => join(ROOT, ...names)
