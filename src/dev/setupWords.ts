/*
 * Reads the setup words from JSON and replaces one text in a file, once the new text has passed
 * the check against the shipped words.
 */
import { readFileSync } from 'node:fs'
import { replaceJsonFile } from '../filesystem/jsonFile.ts'
import { bundledWordsPath } from '../filesystem/wordFiles.ts'
import type { SetupWords } from '../shared/setupEditing.ts'
import { findSetupText, setupTextProblem } from './setupChecks.ts'
import { putAt } from './wordAddress.ts'

export const readSetupWords = (file = bundledWordsPath('setup')): SetupWords =>
  JSON.parse(readFileSync(file, 'utf8'))

/** Replaces one text, or answers why it can't. */
export function writeSetupText(
  section: string,
  key: string,
  text: string,
  file: string,
  shipped = readSetupWords(),
) {
  const problem = setupTextProblem(shipped, section, key, text)
  if (problem) return problem
  const words = readSetupWords(file)
  // putAt throws if the section is missing and would add a key that isn't there, so the address
  // must already hold a text.
  if (findSetupText(words, section, key) === null) return `No setup words at ${section}/${key}`
  putAt(words, `sections/${section}/${key}`, text)
  replaceJsonFile(file, words)
  return null
}
