import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { repoRoot } from '../filesystem/repoRoot.ts'
import type { HelpWords } from '../shared/helpWords.ts'

const WORDS_FILE = join('web', 'src', 'data', 'help.json')

/** Where the help lies that this build shipped with: in a checkout among the sources, in the packaged app below `dist`. */
export function bundledHelpWordsPath(root = repoRoot(import.meta.url)) {
  const source = join(root, WORDS_FILE)
  return existsSync(source) ? source : join(root, 'dist', WORDS_FILE)
}

export const readHelpWords = (file = bundledHelpWordsPath()): HelpWords =>
  JSON.parse(readFileSync(file, 'utf8'))
