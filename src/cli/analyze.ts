/*
 * Turns command line options into one batch run over the library and prints its course. The
 * recordings are listed from the source and filtered. The options then decide on a Choice, either
 * a share by size or a number of recordings, which carries both what to process and how to word
 * the first and last lines. The batch run reports back through progress events, and each finished
 * item becomes a line of its own.
 */
import { parseArgs } from 'node:util'
import { ANALYZER_VERSION } from '../analysis/analyzerVersion.ts'
import { listDeletedSourceIds } from '../database/recordingState.ts'
import { withIndex } from '../database/withIndex.ts'
import { resolveVoiceMemoSource } from '../library/buildSource.ts'
import { listEverything, withoutOldest } from '../library/library.ts'
import type { BatchRunProgress } from '../processing/batchProgress.ts'
import { runBatchAnalyzeBySize } from '../processing/batchRun.ts'
import type { BatchRunResult } from '../shared/analyzeRun.ts'
import { formatBytes } from '../shared/formatBytes.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'

/** How many takes at a time the command speaks of. It works on one. */
const CONCURRENCY = 2

/**
 * Numbers arrive as text and are parsed in the command. The const keeps the literal types from
 * which parseArgs derives the types of its values.
 */
const OPTIONS = {
  percent: { type: 'string' },
  limit: { type: 'string' },
  force: { type: 'boolean' },
  id: { type: 'string' },
  concurrency: { type: 'string' },
} as const

/**
 * Picks the event of one phase out of the union, so that a line can use its fields without
 * checking the phase again.
 */
type ProgressOf<Phase> = Extract<BatchRunProgress, { phase: Phase }>

/** Which recordings a command works on, and what it says about them before and after. */
interface Choice {
  recordings: readonly VoiceMemoRecord[]
  /**
   * Goes to the batch run as it is; a choice by count has 100 here, having cut its list
   * beforehand.
   */
  percent: number
  startLine: (start: ProgressOf<'start'>) => string
  endLine: (result: BatchRunResult) => string
}

const doneLine = ({ okCount, failedCount, titleOkCount, titleFailedCount }: BatchRunResult) =>
  `Done. ok=${okCount} failed=${failedCount} titled=${titleOkCount} titleFailed=${titleFailedCount}`

const shareOf = (recordings: readonly VoiceMemoRecord[], percent: number): Choice => ({
  recordings,
  percent,
  // The sizes are known only when the run reports its start, so this line can't be printed
  // earlier.
  startLine: ({ budgetBytes, totalBytes, selectedBytes, total }) =>
    `Budget ${formatBytes(budgetBytes)} of ${formatBytes(totalBytes)} (${percent}% by size) → ` +
    `${total} file(s), ${formatBytes(selectedBytes)} selected`,
  endLine: (result) =>
    `${doneLine(result)} bytes=${formatBytes(result.selectedBytes)}/${formatBytes(result.totalBytes)}`,
})

const allOf = (recordings: readonly VoiceMemoRecord[], concurrency: number): Choice => ({
  recordings,
  percent: 100,
  startLine: ({ total }) => `Queued ${total} recording(s) (concurrency ${concurrency})`,
  // Titles alone count as work too: only a run that queued neither says there was nothing.
  endLine: (result) => (result.queued || result.titleQueued ? doneLine(result) : 'Nothing to analyze.'),
})

function itemLine(item: ProgressOf<'item'>) {
  // Padding the style to 12 characters lines up the percentages; a confidence of 0.873 shows as
  // 87%. An empty error text becomes 'failed'.
  const detail = item.ok
    ? `${item.contentStyle.padEnd(12)}  ${Math.round(item.confidence * 100)}%`
    : item.error || 'failed'
  return `${item.ok ? '✓' : '✗'} ${item.index}/${item.total} ${item.sourceId.slice(0, 16)}  ${detail}`
}

/** Processes a share of the library, or so many recordings of it. */
export async function runAnalyzeCommand(args: string[]) {
  // Unknown options and positional arguments throw here, before the library is touched.
  const { force, ...values } = parseArgs({ args, options: OPTIONS }).values
  // As when a script's variable is empty. Nobody meant the whole library by that.
  if (values.id === '') throw new Error('--id needs the id of a recording')
  const id = values.id ?? ''
  const found = resolveVoiceMemoSource()
  if (!found) return console.log('No Voice Memos source found.')
  console.log(`Source: ${found.description}`)
  console.log(`Analyzer: ${ANALYZER_VERSION}`)
  const all = await listEverything(found.source)
  // A recording asked for by id is looked for among all, even if withoutOldest would leave it out.
  const listed = id ? all : withIndex((index) => withoutOldest(index, all))
  const deleted = withIndex(listDeletedSourceIds)
  // The id is compared as a prefix, so a shortened one from the item lines works, and one prefix
  // may match several recordings.
  const recordings = listed.filter(
    ({ sourceId, resolvedBackupPath }) =>
      resolvedBackupPath && sourceId.startsWith(id) && !deleted.has(sourceId),
  )
  // Only a search by id stops here. Without one, an empty list still goes through the run and gets
  // its usual lines.
  if (id && !recordings.length) return console.log(`No recording matched --id ${id}`)

  // A percentage wins over a limit when both are given, and with neither the share is 100%.
  const isShare = values.percent !== undefined || values.limit === undefined
  const percent = Number.parseFloat(values.percent ?? '100')
  // NaN stands for no limit and leaves the list whole, while 0 is a real limit that selects
  // nothing.
  const limit = isShare ? Number.NaN : Number.parseInt(values.limit ?? '', 10)
  // Text and 0 both fall back to 2, while a negative number is raised to 1.
  const concurrency = Math.max(1, Number.parseInt(values.concurrency ?? '', 10) || CONCURRENCY)
  // A percentage such as 'all' parses to NaN and so takes the second way, with no limit.
  const choice =
    isShare && Number.isFinite(percent)
      ? shareOf(recordings, percent)
      : allOf(recordings.slice(0, Number.isNaN(limit) ? undefined : Math.max(0, limit)), concurrency)

  const result = await runBatchAnalyzeBySize({
    recordings: choice.recordings,
    percent: choice.percent,
    force,
    // Events of other phases print nothing.
    onProgress: (event) => {
      if (event.phase === 'start') console.log(choice.startLine(event))
      if (event.phase === 'item') console.log(itemLine(event))
    },
  })
  console.log(choice.endLine(result))
}
