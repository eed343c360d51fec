import { rmSync } from 'node:fs'
import { join } from 'node:path'
import type { ReadableIndex } from '../database/access.ts'
import { getTitleSuggestion } from '../database/titleSuggestions.ts'
import { getTranscript } from '../database/transcripts.ts'
import { readJsonFile, writeJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { isRecord } from '../shared/isRecord.ts'

const TAKE_IN_HAND_PATH = join(WORKBENCH_HOME, 'take-in-hand.json')

/** Notes which recording a pass is at, for the pass after a process that was killed. */
export const noteTakeInHand = (sourceId: string) =>
  writeJsonFile(TAKE_IN_HAND_PATH, { sourceId, since: new Date().toISOString() })

export const clearTakeInHand = () => rmSync(TAKE_IN_HAND_PATH, { force: true })

/**
 * The recording whose work was cut off, if there is one. With a title from before, as every take of a song has, it would
 * count as tried as soon as it was listened to, and never get its words.
 */
export function findUnfinishedTake(index: ReadableIndex) {
  const noted = readJsonFile(TAKE_IN_HAND_PATH)
  if (!isRecord(noted) || typeof noted.sourceId !== 'string' || typeof noted.since !== 'string') return null
  const { sourceId, since } = noted
  const title = getTitleSuggestion(index, sourceId)
  const isTitled = title !== null && !title.userEdited && title.suggestedAt >= since
  const isHeard = (getTranscript(index, sourceId)?.transcribedAt ?? '') >= since
  return isTitled || isHeard ? null : sourceId
}
