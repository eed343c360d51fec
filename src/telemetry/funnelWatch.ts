import { logger } from '../diagnostics/logger.ts'
import { repeat } from '../runtime/repeat.ts'
import { isUsageAnalyticsEnabled } from '../settings/switches.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { KEEPERS_TAG } from '../shared/tags.ts'
import { librarySizeBucket } from '../shared/usageReports.ts'
import type { CountedLibrary } from './countLibrary.ts'
import { readFunnelState } from './funnelState.ts'
import type { FunnelStep } from './funnelSteps.ts'
import { isFunnelOffline, scheduleFunnelSend } from './sendFunnel.ts'
import { markFunnelStep, noteFirstRecordings } from './setupFunnel.ts'

const LOOK_INTERVAL_MS = 60_000

/** Each is reached as soon as there is such a row. */
const FIRST_ROWS: readonly [FunnelStep, rows: string][] = [
  ['transcribe.first', "transcripts WHERE status = 'ready'"],
  ['title.first', "title_suggestions WHERE status = 'ready'"],
  ['keep.first', `recording_labels WHERE instr(lower(tags_json), '"${KEEPERS_TAG.toLowerCase()}"')`],
]

async function lookForFunnelSteps({ library, withIndex }: CountedLibrary) {
  const isMissing = (step: FunnelStep) => readFunnelState().steps[step] === undefined
  if (isMissing('import.first')) {
    const { records } = await library.list()
    if (records.length > 0) noteFirstRecordings(librarySizeBucket(records.length))
  }
  const missing = FIRST_ROWS.filter(([step]) => isMissing(step))
  if (missing.length === 0) return
  withIndex((index) => {
    for (const [step, rows] of missing) {
      if (index.prepare(`SELECT 1 FROM ${rows} LIMIT 1`).get()) markFunnelStep(step)
    }
  })
}

/** What comes first in a library comes from many sides, so it's looked for instead of told. */
async function lookQuietly(counted: CountedLibrary) {
  try {
    if (isUsageAnalyticsEnabled()) await lookForFunnelSteps(counted)
  } catch (error) {
    logger.debug('funnel.look_failed', { message: errorMessage(error) })
  }
}

/** Answers how to stop. */
export function startFunnelWatch(counted: CountedLibrary) {
  if (isFunnelOffline()) return () => {}
  if (readFunnelState().unsent) scheduleFunnelSend()
  return repeat(() => void lookQuietly(counted), LOOK_INTERVAL_MS)
}
