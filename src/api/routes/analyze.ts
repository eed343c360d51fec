/*
 * Starts and steers transcribe runs, and tells what the library holds and what is still to be
 * done. The request that starts a run stays open until the run ends; meanwhile others command or
 * watch the same run through the registry, which also remembers it once it has ended. Status and
 * slices join the registry's snapshot with what the index knows of each take. Slices and summary
 * first ask whether there is a synced store, and without one answer with zeros and nulls.
 */
import type { ReadableIndex } from '../../database/access.ts'
import { shownMessage } from '../../filesystem/shownMessage.ts'
import { selectPending } from '../../processing/batchPlan.ts'
import { listFinishedIds } from '../../processing/finishedTakes.ts'
import { librarySlices, rateFromRun } from '../../processing/librarySlices.ts'
import { processingNow } from '../../processing/processingNow.ts'
import { takeOutcomes } from '../../processing/takeOutcomes.ts'
import type {
  AnalyzeCommandResponse,
  AnalyzeRunSnapshot,
  AnalyzeStatusResponse,
  LibrarySlicesResponse,
  LibrarySummary,
} from '../../shared/analyzeRun.ts'
import { syncedStoreExists } from '../../voice-memos/syncedStore.ts'
import {
  AnalyzeRunConflictError,
  analyzeRunCounts,
  analyzeRunSnapshot,
  commandAnalyzeRun,
} from '../analyzeRunRegistry.ts'
import { answerFailures } from '../answerFailures.ts'
import { readJsonFields } from '../bodies.ts'
import { sendError, sendJson } from '../replies.ts'
import type { ApiCall, Route } from '../route.ts'
import { listUndeleted, startAnalyzeRun } from '../startAnalyzeRun.ts'

/** Answers when the run has ended, which may take hours. It goes on without its client. */
const analyze = answerFailures(400, async ({ server, request, response }) => {
  // This stands outside the `try` below, so a body that can't be read is answered with 400 by
  // `answerFailures`, and not with 500 as a failing run is.
  const body = await readJsonFields(request)
  const firstUse = Boolean(body.firstUse)
  // The takes of a first use are chosen already.
  const percent = firstUse ? 100 : Number(body.percent ?? 10)
  // The condition is put as a negated range because of NaN: 'all' gives NaN, for which both
  // comparisons are false, so it's refused. Asking for `percent <= 0 || percent > 100` would let
  // it through.
  if (!(percent > 0 && percent <= 100)) {
    return sendError(response, 400, 'percent must be a number between 0 exclusive and 100 inclusive')
  }
  // The flags count as off unless something truthy is sent, but `fullTranscript` is on unless it's
  // exactly false: null or 0 leaves it on.
  const asked = {
    percent,
    firstUse,
    force: Boolean(body.force),
    pauseBetweenTiers: Boolean(body.pauseBetweenTiers),
    fullTranscript: body.fullTranscript !== false,
  }
  try {
    // The `await` has to stay inside the `try`, or a run that fails would get past the `catch` and
    // end as a 400.
    sendJson(response, 200, await startAnalyzeRun(server, asked))
  } catch (error) {
    // A conflict means that another run is active. Its snapshot goes along, so that the page can
    // show that run instead of a bare error.
    if (!(error instanceof AnalyzeRunConflictError)) return sendError(response, 500, shownMessage(error))
    sendJson(response, 409, { error: error.message, run: analyzeRunSnapshot() })
  }
})

const commandRoute = (command: 'pause' | 'resume' | 'cancel'): Route => ({
  method: 'POST',
  path: `/api/analyze/${command}`,
  isUrgent: true,
  handle: ({ response }) => {
    // The command comes before the snapshot, so that `run` shows the state after it. Where no run
    // is in progress, `run` may still be the last one, already ended.
    const done = commandAnalyzeRun(command)
    const run = analyzeRunSnapshot()
    if (!done) return sendJson(response, 409, { error: 'No transcribe run is in progress', run })
    const body: AnalyzeCommandResponse = { ok: true, ...done, run }
    sendJson(response, 200, body)
  },
})

/** The run with what became of its takes. */
function describeRun(index: ReadableIndex): AnalyzeRunSnapshot | null {
  // The index is asked for outcomes only if there is a run, and then for the takes in its ledger
  // alone.
  const run = analyzeRunSnapshot(analyzeRunCounts(index))
  if (!run) return null
  const outcomes = takeOutcomes(
    index,
    run.ledger.map(({ sourceId }) => sourceId),
  )
  // A take without an outcome keeps its ledger entry as it is, since spreading undefined adds
  // nothing. Where both have a field, the outcome's wins.
  return { ...run, ledger: run.ledger.map((take) => ({ ...take, ...outcomes.get(take.sourceId) })) }
}

/** Asked every second, mostly while there is no run: the index stays shut then. */
function sendStatus({ server, response }: ApiCall) {
  // `&&` opens the index only when the registry has a run. One that has ended counts too, so its
  // ledger can still be shown.
  const run = analyzeRunSnapshot() && server.withIndex(describeRun)
  const body: AnalyzeStatusResponse = { active: run?.active ?? false, run }
  sendJson(response, 200, body)
}

async function sendSlices({ server, response }: ApiCall) {
  const none: LibrarySlicesResponse = { pendingCount: 0, rate: null, slices: [] }
  if (!syncedStoreExists()) return sendJson(response, 200, none)
  const recordings = await listUndeleted(server)
  const durations = new Map(recordings.map((record) => [record.sourceId, record.durationSeconds]))
  // One visit to the index serves both questions.
  const { finished, run } = server.withIndex((index) => ({
    finished: listFinishedIds(index),
    run: describeRun(index),
  }))
  const pending = selectPending(recordings, finished)
  // Only a first-use run is used for the rate. With a run of another kind, or none, `rateFromRun`
  // gets null.
  const rate = rateFromRun(run?.kind === 'first-use' ? run : null, durations)
  const body: LibrarySlicesResponse = {
    pendingCount: pending.length,
    rate,
    slices: librarySlices(pending, rate),
  }
  sendJson(response, 200, body)
}

async function sendSummary({ server, response }: ApiCall) {
  const nothing = { count: 0, earliestYear: null, latestYear: null, totalBytes: 0 }
  if (!syncedStoreExists()) {
    const body: LibrarySummary = { available: false, noStore: true, ...nothing }
    return sendJson(response, 200, body)
  }
  // Unlike the slices, this counts deleted takes as well.
  const { records } = await server.library.list()
  // A take without a date becomes an invalid one, whose year is NaN, and is left out of the years
  // though not of the count. The year is that of the server's time zone, which matters around New
  // Year.
  const years = records
    .map(({ recordedAt }) => new Date(recordedAt ?? '').getFullYear())
    .filter((year) => !Number.isNaN(year))
    .sort((a, b) => a - b)
  const body: LibrarySummary = {
    available: true,
    count: records.length,
    earliestYear: years[0] ?? null,
    latestYear: years.at(-1) ?? null,
    totalBytes: records.reduce((sum, { fileSizeBytes }) => sum + (fileSizeBytes ?? 0), 0),
  }
  sendJson(response, 200, body)
}

export const analyzeRoutes: Route[] = [
  { method: 'POST', path: '/api/analyze', handle: analyze },
  commandRoute('pause'),
  commandRoute('resume'),
  commandRoute('cancel'),
  { method: 'GET', path: '/api/analyze/status', handle: sendStatus },
  { method: 'GET', path: '/api/library/slices', handle: sendSlices },
  { method: 'GET', path: '/api/library/summary', handle: sendSummary },
  {
    method: 'GET',
    path: '/api/processing-now',
    handle: ({ response }) => sendJson(response, 200, { sourceId: processingNow() }),
  },
]
