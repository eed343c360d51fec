/*
 * Locates the help words shipped with the app and parses them; a missing or malformed file throws.
 */
import { readFileSync } from 'node:fs'
import { bundledWordsPath } from '../filesystem/wordFiles.ts'
import type { HelpWords } from '../shared/helpWords.ts'

export const bundledHelpWordsPath = (root?: string) => bundledWordsPath('help', root)

export const readHelpWords = (file = bundledHelpWordsPath()): HelpWords =>
  JSON.parse(readFileSync(file, 'utf8'))
