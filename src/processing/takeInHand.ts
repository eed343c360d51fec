import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { storeFailedAnalysis } from '../analysis/analysisRows.ts'
import type { ReadableIndex, WritableIndex } from '../database/access.ts'
import { markProcessingRequestHonoured } from '../database/processingRequests.ts'
import { getTitleSuggestion } from '../database/titleSuggestions.ts'
import { withTransaction } from '../database/transaction.ts'
import { getTranscript } from '../database/transcripts.ts'
import { logger } from '../diagnostics/logger.ts'
import { readJsonFile, writeJsonFile } from '../filesystem/jsonFile.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { isRecord } from '../shared/isRecord.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { storeFailure } from './processRecording.ts'

const TAKE_IN_HAND_PATH = join(WORKBENCH_HOME, 'take-in-hand.json')

function readTakeInHand() {
  const noted = readJsonFile(TAKE_IN_HAND_PATH)
  if (!isRecord(noted) || typeof noted.sourceId !== 'string' || typeof noted.since !== 'string') return null
  const { sourceId, since, crashes } = noted
  return { sourceId, since, crashes: Number(crashes) }
}

const forgetTakeInHand = () => rmSync(TAKE_IN_HAND_PATH, { force: true })

/** Notes which recording a pass is at for as long as it is, for the pass after a process that was killed. */
export async function noteWhileInHand(sourceId: string, work: () => Promise<unknown>) {
  const last = readTakeInHand()
  const crashes = last?.sourceId === sourceId ? last.crashes : 0
  const since = new Date().toISOString()
  const note = (crashes: number) => writeJsonFile(TAKE_IN_HAND_PATH, { sourceId, since, crashes })
  // A process that crashes can't count itself, but one that is ended in good order can take it back.
  note(crashes + 1)
  const takeBack = (exitCode: number) => {
    if (exitCode === 0) note(crashes)
  }
  process.once('exit', takeBack)
  try {
    await work()
  } finally {
    process.off('exit', takeBack)
    forgetTakeInHand()
  }
}

/**
 * The recording whose work was cut off, if there is one. With a title from before, as every take of a song has, it would
 * count as tried as soon as it was listened to, and never get its words.
 */
export function findUnfinishedTake(index: ReadableIndex) {
  const noted = readTakeInHand()
  if (!noted) return null
  const { sourceId, since } = noted
  const title = getTitleSuggestion(index, sourceId)
  const isTitled = title !== null && !title.userEdited && title.suggestedAt >= since
  const isHeard = (getTranscript(index, sourceId)?.transcribedAt ?? '') >= since
  return isTitled || isHeard ? null : sourceId
}

const MOST_CRASHES = 2
const CRASH_MESSAGE = 'The app ended each time it worked on this recording.'

/**
 * A recording that the process crashed at twice would crash it at every start. It counts as tried, and who waits for it
 * has to ask again.
 */
export function giveUpDeadlyTake(index: WritableIndex, library: readonly VoiceMemoRecord[]) {
  const noted = readTakeInHand()
  if (!noted || noted.crashes < MOST_CRASHES) return
  const { sourceId } = noted
  const take = library.find((recording) => recording.sourceId === sourceId)
  if (take) {
    withTransaction(index, () => {
      storeFailedAnalysis(index, sourceId, CRASH_MESSAGE)
      storeFailure(index, take, Date.now(), CRASH_MESSAGE)
      markProcessingRequestHonoured(index, sourceId)
    })
    logger.error('watch.process.failed', { sourceId: sourceId.slice(0, 16), message: CRASH_MESSAGE })
  }
  forgetTakeInHand()
}
