import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { repoRoot } from './repoRoot.ts'

/** The files with the window's words that the server reads too. */
export type WordFileName = 'help' | 'setup'

/** Where the words stand among the sources. */
export const sourceWordsPath = (name: WordFileName, root = repoRoot(import.meta.url)) =>
  join(root, 'web', 'src', 'data', `${name}.json`)

/** Where the words lie that this build shipped with: in a checkout among the sources, in the packaged app below `dist`. */
export function bundledWordsPath(name: WordFileName, root = repoRoot(import.meta.url)) {
  const source = sourceWordsPath(name, root)
  return existsSync(source) ? source : sourceWordsPath(name, join(root, 'dist'))
}
