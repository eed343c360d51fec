/*
 * Copies the shipped help words into a temporary folder laid out like a packaged app, then reads
 * them back through the path function given that root.
 */
import { cpSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { checkHelpWords } from '../shared/helpWords.ts'
import { bundledHelpWordsPath, readHelpWords } from './bundledHelp.ts'

test('the help of a packaged app is found where the packager puts it', () => {
  const root = makeTempFolder('pellucrane-test-help-')
  onTestFinished(() => removeFolder(root))
  const source = bundledHelpWordsPath()
  cpSync(source, join(root, 'dist', 'web', 'src', 'data', 'help.json'))
  const words = readHelpWords(bundledHelpWordsPath(root))
  expect(words).toEqual(readHelpWords(source))
  expect(checkHelpWords(words, words).ok).toBe(true)
  // The copy lies under dist/web/src/data, so a path straight in the root has nothing to read.
  expect(() => readHelpWords(join(root, 'help.json'))).toThrow('no such file')
})
