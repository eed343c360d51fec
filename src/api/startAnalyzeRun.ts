import type { ReadableIndex } from '../database/access.ts'
import { listDeletedSourceIds } from '../database/recordingState.ts'
import { getTitleSuggestionsByIds } from '../database/titleSuggestions.ts'
import { withoutOldest } from '../library/library.ts'
import { namedTake, runBatchAnalyzeBySize } from '../processing/batchRun.ts'
import { listFinishedIds } from '../processing/finishedTakes.ts'
import { selectFirstUseQueue } from '../processing/firstUseQueue.ts'
import type { AnalyzeRunSummary } from '../shared/analyzeRun.ts'
import { formatBytes } from '../shared/formatBytes.ts'
import { incrementTelemetryCounter } from '../telemetry/counters.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import { type AnalyzeRunHandle, beginAnalyzeRun } from './analyzeRunRegistry.ts'
import type { ServerState } from './serverState.ts'

/** Few enough to be done while the user looks on. */
const FIRST_USE_TAKE_COUNT = 5

export interface AnalyzeRequest {
  /** The share of the library's audio to work on. */
  percent: number
  force: boolean
  pauseBetweenTiers?: boolean
  /** Works on the few takes that a new user sees processed. */
  firstUse?: boolean
  /** Hears whole takes. Otherwise one window of each has to do. */
  fullTranscript: boolean
}

/** What a run works on. Archived recordings are still the user's. */
export async function listUndeleted({ library, withIndex }: ServerState) {
  const { records } = await library.list()
  return withIndex((index) => {
    const deleted = listDeletedSourceIds(index)
    return withoutOldest(index, records).filter(({ sourceId }) => !deleted.has(sourceId))
  })
}

/** A setup that was broken off shows again what it had finished. None of it is worked on twice. */
function tellFinishedTakes(
  run: AnalyzeRunHandle,
  recordings: readonly VoiceMemoRecord[],
  index: ReadableIndex,
) {
  const finished = listFinishedIds(index)
  const takes = recordings.filter(({ sourceId }) => finished.has(sourceId)).map(namedTake)
  const titles = getTitleSuggestionsByIds(
    index,
    takes.map(({ sourceId }) => sourceId),
  )
  for (const { sourceId, currentTitle = null, currentTakeName = null } of takes) {
    const { suggestedTitle: newTitle = null, suggestedAt: at } = titles.get(sourceId) ?? {}
    run.recordFinishedTake(sourceId, currentTitle, currentTakeName, { newTitle, ...(at && { at }) })
  }
}

async function workAnalyzeRun(
  server: ServerState,
  run: AnalyzeRunHandle,
  { percent, force, pauseBetweenTiers, firstUse, fullTranscript }: AnalyzeRequest,
): Promise<AnalyzeRunSummary> {
  const library = await listUndeleted(server)
  const recordings = firstUse ? selectFirstUseQueue(library, FIRST_USE_TAKE_COUNT) : library
  run.setQueuedTakes(recordings.length)
  if (firstUse) server.withIndex((index) => tellFinishedTakes(run, recordings, index))
  const result = await runBatchAnalyzeBySize(
    {
      recordings,
      percent,
      force,
      fullTranscript,
      pauseBetweenTiers,
      control: run.control,
      onProgress: (event) => run.report(event),
    },
    server.withIndex,
  )
  return {
    ...result,
    percent,
    totalBytesLabel: formatBytes(result.totalBytes),
    budgetBytesLabel: formatBytes(result.budgetBytes),
    selectedBytesLabel: formatBytes(result.selectedBytes),
  }
}

/**
 * Begins a run, and answers what it did. How it ends is noted here, whether or not anybody still waits for that.
 */
export async function startAnalyzeRun(server: ServerState, request: AnalyzeRequest) {
  const run = beginAnalyzeRun({ ...request, kind: request.firstUse ? 'first-use' : 'library' })
  incrementTelemetryCounter('analyzeRuns')
  try {
    const summary = await workAnalyzeRun(server, run, request)
    run.finishOk(summary)
    return { ...summary, runId: run.runId }
  } catch (error) {
    incrementTelemetryCounter('analyzeErrors')
    run.finishFailed(error)
    throw error
  }
}
