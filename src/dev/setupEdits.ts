/*
 * Ties the setup texts to the shared machinery for edited copies: SETUP tells it how to list,
 * replace and check one text, and editedCopy makes or renews the file. A text goes by a
 * `section/key` address, which is split for the checks and put under `sections/` when the text is
 * written.
 */
import { join } from 'node:path'
import { devToolsEnabled } from '../app/gates.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { bundledWordsPath, sourceWordsPath } from '../filesystem/wordFiles.ts'
import type { SetupWords } from '../shared/setupEditing.ts'
import type { EditedWords } from './carryPlan.ts'
import { findSetupText, SETUP_EDITABLE_KEYS, setupTextProblem } from './setupChecks.ts'
import { putAt } from './wordAddress.ts'
import { buildBase, type CopyOptions, editedCopy } from './wordCopies.ts'

export const SETUP_EDITS_DIR = join(WORKBENCH_HOME, 'setup-edits')

const namesIn = (address: string) => address.split('/') as [section: string, key: string]

const SETUP: EditedWords<SetupWords, string> = {
  name: 'setup',
  part: 'text',
  parts: (words) =>
    SETUP_EDITABLE_KEYS.flatMap((address) => {
      // A listed text that these words lack is left out, so noteShipped records no digest for it.
      const text = findSetupText(words, ...namesIn(address))
      return text === null ? [] : [[address, text]]
    }),
  put: (words, address, text) => putAt(words, `sections/${address}`, text),
  problem: (shipped, address, text) => setupTextProblem(shipped, ...namesIn(address), text),
}

/**
 * Options given by the caller are spread last and win.
 */
export const setupEditsCopy = (options: Partial<CopyOptions> = {}) =>
  editedCopy(SETUP, {
    dir: SETUP_EDITS_DIR,
    shippedFile: bundledWordsPath('setup'),
    base: buildBase(),
    ...options,
  })

/** The file that is edited here: the checkout's own, or this build's copy. */
export const setupWordsTarget = () => (devToolsEnabled() ? sourceWordsPath('setup') : setupEditsCopy())
