import { join } from 'node:path'
import { readJsonFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import { isTextList } from '../shared/isTextList.ts'
import { SYNC_LOGS_DIR } from './rememberedOps.ts'

/** With the copies of the logs, which a Start over and a restore leave alone: what the user has seen stays seen. */
const EDITS_READ_PATH = join(SYNC_LOGS_DIR, 'edits-read.json')

/** The ids of the ops by which users wrote words that showed here; null where no pass has noted any. */
export function readEditsRead() {
  const ids = readJsonFile(EDITS_READ_PATH)
  return isTextList(ids) ? new Set(ids) : null
}

export const noteEditsRead = (ids: Iterable<string>) => replaceJsonFile(EDITS_READ_PATH, [...ids])
