import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { devToolsEnabled, testerMac } from '../app/gates.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { sourceWordsPath } from '../filesystem/wordFiles.ts'
import { bundledHelpWordsPath } from '../help/bundledHelp.ts'
import type { HelpWords } from '../shared/helpWords.ts'
import type { EditedWords } from './carryPlan.ts'
import { type HelpUnit, helpUnits } from './helpWords.ts'
import { putAt } from './wordAddress.ts'
import { buildBase, type CopyOptions, editedCopy } from './wordCopies.ts'

export const HELP_EDITS_DIR = join(WORKBENCH_HOME, 'help-edits')
export const HELP_EDITS_PATH = join(HELP_EDITS_DIR, 'help.json')
const EDIT_MODE_PATH = join(HELP_EDITS_DIR, 'edit-mode-on')

export const helpEditModeOn = () => existsSync(EDIT_MODE_PATH)

/** Lasts until it's switched off, also over a newer build. */
export function setHelpEditMode(on: boolean) {
  if (!on) return rmSync(EDIT_MODE_PATH, { force: true })
  mkdirSync(HELP_EDITS_DIR, { recursive: true })
  writeFileSync(EDIT_MODE_PATH, '')
}

/** Whoever builds the app always edits, a tester with the mode on, and a user never. */
export const helpEditingAllowed = () => devToolsEnabled() || (testerMac() && helpEditModeOn())

const HELP: EditedWords<HelpWords, HelpUnit> = {
  name: 'help',
  part: 'unit',
  parts: helpUnits,
  put: putAt,
}

export const helpEditsCopy = (options: Partial<CopyOptions> = {}) =>
  editedCopy(HELP, {
    dir: HELP_EDITS_DIR,
    shippedFile: bundledHelpWordsPath(),
    base: buildBase(),
    ...options,
  })

/** The file that is edited here: the checkout's own, or this build's copy. */
export const helpWordsTarget = () => (devToolsEnabled() ? sourceWordsPath('help') : helpEditsCopy())
