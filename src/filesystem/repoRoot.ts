import { dirname, normalize, resolve, sep } from 'node:path'
import { fileURLToPath } from 'node:url'

/**
 * The folder that holds the app's shipped files (package.json, resources/, the word files), from a folder of its
 * code: `<root>/src/<area>` in a checkout, `<root>/dist/src/<area>` once built.
 */
export function repoRootFromDir(dir: string) {
  const parts = normalize(dir).split(sep)
  const built = parts.some((part, at) => part === 'dist' && parts[at + 1] === 'src')
  return resolve(dir, built ? '../../..' : '../..')
}

/** Takes the caller's `import.meta.url`; the caller must lie one folder below `src`. */
export const repoRoot = (moduleUrl: string) => repoRootFromDir(dirname(fileURLToPath(moduleUrl)))
