import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { isRecord } from '../shared/isRecord.ts'
import type { SetupDraft } from '../shared/setupEditing.ts'
import { textOr } from '../shared/textOr.ts'
import { setupTextEditable } from './setupChecks.ts'
import { SETUP_EDITS_DIR } from './setupEdits.ts'

// What a tester typed and hasn't saved outlives the app, its builds and a Start over.

const DRAFT_MAX_CHARS = 64_000

/** Null for whatever can't be edited, so that no name leads out of the folder. */
const setupDraftPath = (section: string, key: string, dir: string) =>
  setupTextEditable(section, key) ? join(dir, `${section}.${key}.draft.json`) : null

export function readSetupDraft(section: string, key: string, dir = SETUP_EDITS_DIR): SetupDraft {
  const path = setupDraftPath(section, key, dir)
  const kept = path && readJsonFile(path)
  const { draft, setAside } = isRecord(kept) ? kept : {}
  return { draft: textOr(draft, null), setAside: textOr(setAside, null) }
}

/** Keeps what it's given in the place of what was kept, or answers why it can't. */
export function writeSetupDraft(
  section: string,
  key: string,
  { draft, setAside }: SetupDraft,
  dir = SETUP_EDITS_DIR,
) {
  const path = setupDraftPath(section, key, dir)
  if (!path) return `Setup’s ${section}/${key} has no drafts`
  if ([draft, setAside].some((text) => text !== null && text.length > DRAFT_MAX_CHARS)) {
    return `A draft can’t be longer than ${DRAFT_MAX_CHARS} characters`
  }
  if (draft === null && setAside === null) rmSync(path, { force: true })
  else replaceJsonFile(path, { draft, setAside, at: new Date().toISOString() })
  return null
}
