import { dirname, normalize, resolve, sep } from 'node:path'
import { fileURLToPath } from 'node:url'

/**
 * The folder that holds the app's shipped files (package.json, resources/, the word files), from a folder of its
 * code: `<root>/src/<area>` or `<root>/shell/<area>` in a checkout, below `<root>/dist` once built.
 */
export function repoRootFromDir(dir: string) {
  const parts = normalize(dir).split(sep)
  const built = parts.some((part, at) => part === 'dist' && ['src', 'shell'].includes(parts[at + 1] ?? ''))
  return resolve(dir, built ? '../../..' : '../..')
}

/** Takes the caller's `import.meta.url`; the caller must lie one folder below `src` or `shell`. */
export const repoRoot = (moduleUrl: string) => repoRootFromDir(dirname(fileURLToPath(moduleUrl)))
