import { join } from 'node:path'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { isTextList } from '../shared/isTextList.ts'

/** Of no snapshot and not in the cache: what the user has seen stays seen after a restore and a Start over, too. */
const EDITS_READ_PATH = join(WORKBENCH_HOME, 'sync-edits-read.json')

/** The ids of the ops by which users wrote words that showed here; null where no pass has noted any. */
export function readEditsRead() {
  const ids = readJsonFile(EDITS_READ_PATH)
  return isTextList(ids) ? new Set(ids) : null
}

export const noteEditsRead = (ids: Iterable<string>) => replaceJsonFile(EDITS_READ_PATH, [...ids])
