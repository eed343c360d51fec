/*
 * Drives the analyze and library routes over HTTP and holds their answers against the run
 * registry, which test and server share in one process. That sharing lets a test begin a run
 * itself with `beginAnalyzeRun`, end it when it likes and see how the routes react. Runs begun by
 * a request do real work on whatever library the test has made, and polling the registry tells how
 * far they are. As only one run may be active at a time, a test has to bring its run to an end.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { startTestServer } from '../../../test/apiServer.ts'
import { makeMemoLibrary, TITLE } from '../../../test/memoLibrary.ts'
import { readyAnalysis } from '../../analysis/analysisRows.ts'
import { ANALYZER_VERSION } from '../../analysis/analyzerVersion.ts'
import { aggregateContentStyle } from '../../analysis/judgeContentStyle.ts'
import { upsertAnalysis } from '../../database/analyses.ts'
import { openWorkbenchIndex } from '../../database/open.ts'
import { setRecordingState } from '../../database/recordingState.ts'
import { setUserVersion } from '../../database/runMigrations.ts'
import { withIndex } from '../../database/withIndex.ts'
import { WORKBENCH_INDEX_DB_PATH } from '../../filesystem/paths.ts'
import type { AnalyzeRunSummary } from '../../shared/analyzeRun.ts'
import { readTelemetryState } from '../../telemetry/counters.ts'
import { analyzeRunSnapshot, beginAnalyzeRun } from '../analyzeRunRegistry.ts'

/**
 * Only `cancelled` is filled in, and the cast hides it: whoever reads another field of this
 * summary gets undefined.
 */
const ended = (cancelled = false) => ({ cancelled }) as AnalyzeRunSummary

test('without a run and a store nothing is told of them, and the index stays shut', async () => {
  // A newer library can't be opened.
  const index = openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)
  // With this version the index fails to open, so a handler below that touched it couldn't give
  // the answer expected of it.
  setUserVersion(index, 99)
  index.close()
  const { send } = await startTestServer({ recordings: [] })
  expect(await send('GET', '/api/analyze/status')).toEqual({
    status: 200,
    body: { active: false, run: null },
  })
  expect(await send('POST', '/api/analyze/pause')).toEqual({
    status: 409,
    body: { error: 'No transcribe run is in progress', run: null },
  })
  // No store is no failure: the counts are zero, the years null, and `noStore` tells this from a
  // library that is merely empty.
  const nothing = { count: 0, earliestYear: null, latestYear: null, totalBytes: 0 }
  expect((await send('GET', '/api/library/summary')).body).toEqual({
    available: false,
    noStore: true,
    ...nothing,
  })
  expect((await send('GET', '/api/library/slices')).body).toEqual({ pendingCount: 0, rate: null, slices: [] })
})

// Missing and null both fall to 10, the string '25' is read as a number, and a first use takes 100
// even where the body says 0, which would be refused otherwise.
test.each([
  [{}, 10, 'library'],
  [{ percent: null }, 10, 'library'],
  [{ percent: '25', force: 1, pauseBetweenTiers: true }, 25, 'library'],
  [{ percent: 100 }, 100, 'library'],
  [{ firstUse: true, percent: 0 }, 100, 'first-use'],
])('%j is a run over %i %% (%s)', async (body, percent, kind) => {
  const { send } = await startTestServer({ recordings: [] })
  const answer = await send('POST', '/api/analyze', body)
  expect(answer).toMatchObject({ status: 200, body: { percent, cancelled: false, totalBytesLabel: '0 B' } })
  const run = analyzeRunSnapshot()
  // `force` is sent as 1 in the third row only and has to come out as true, not as 1.
  expect(run).toMatchObject({ percent, kind, state: 'done', force: 'force' in body })
  expect(answer.body).toMatchObject({ runId: run?.runId })
})

test('a share that is none is refused, and so is what cannot be read', async () => {
  const { ask, send } = await startTestServer({ recordings: [] })
  const error = 'percent must be a number between 0 exclusive and 100 inclusive'
  // '', false and [] become 0 as numbers, 'all' and {} become NaN, and -1 and 100.5 lie outside
  // the range. Each has to be refused by the same check.
  for (const percent of [0, -1, 100.5, '', false, 'all', [], {}]) {
    expect(await send('POST', '/api/analyze', { percent }), `${percent}`).toEqual({
      status: 400,
      body: { error },
    })
  }
  // `ask` sends the text as it stands, so the JSON can break off in the middle.
  expect((await ask('/api/analyze', { method: 'POST', body: '{"percent":' })).status).toBe(400)
  // Neither kind of refusal may count as a run.
  expect(readTelemetryState().counters.analyzeRuns).toBe(0)
})

test('a run outlasts the client that began it, and tells what became of its takes', async () => {
  // The old date belongs to the fourth take, the deleted one. The summary still counts it, hence 4
  // takes since 2019, while the slices leave it out and have 3 pending.
  const lastIsOld = [{}, {}, {}, { recordedAt: new Date('2019-07-01T20:00:00Z') }]
  await makeMemoLibrary(['a', 'b', 'c', 'deleted'], undefined, lastIsOld)
  const { ask, send } = await startTestServer()
  withIndex((index) => setRecordingState(index, 'deleted', 'deleted'))
  expect((await send('GET', '/api/library/summary')).body).toMatchObject({
    count: 4,
    earliestYear: 2019,
    latestYear: 2026,
  })
  expect((await send('GET', '/api/library/slices')).body).toMatchObject({ pendingCount: 3, rate: null })

  const client = new AbortController()
  const body = JSON.stringify({ firstUse: true })
  const answer = ask('/api/analyze', { method: 'POST', body, signal: client.signal })
  // The run has to be known to the registry before the next request, or that one might begin a run
  // instead of being refused.
  await expect.poll(() => analyzeRunSnapshot()?.takesTotal).toBe(3)
  const refused = await send('POST', '/api/analyze')
  expect(refused).toMatchObject({ status: 409, body: { run: { active: true, takesTotal: 3 } } })
  // This breaks off only the client's request. The poll below then shows the run reaching its end
  // with nobody waiting for it.
  client.abort()
  await expect(answer).rejects.toThrow()

  await expect.poll(() => analyzeRunSnapshot()?.active, { timeout: 110_000 }).toBe(false)
  const finished = {
    state: 'done',
    takesDone: 3,
    ledger: ['a', 'b', 'c'].map((sourceId) => ({
      sourceId,
      newTitle: expect.stringContaining(TITLE),
      outcome: 'processed',
    })),
  }
  expect((await send('GET', '/api/analyze/status')).body).toMatchObject({
    active: false,
    run: { ...finished, result: { okCount: 3, titleOkCount: 3 } },
  })
  expect((await send('GET', '/api/library/slices')).body).toMatchObject({ pendingCount: 0 })

  // Setup that is begun anew shows them again.
  await send('POST', '/api/analyze', { firstUse: true })
  // The second run finds nothing left to do, so its own counts are 0, yet its ledger names the
  // same three takes with the outcomes they had before.
  expect((await send('GET', '/api/analyze/status')).body).toMatchObject({
    run: { ...finished, result: { okCount: 0, titleOkCount: 0 } },
  })
})

test('a take that was listened to and never written down still waits for a run', async () => {
  await makeMemoLibrary(['heard', 'new'])
  const { send } = await startTestServer()
  // An analysis alone doesn't finish a take: 'heard' has one and no transcript, so it's pending
  // just as 'new' is.
  const heard = { ...aggregateContentStyle([]), analyzerVersion: ANALYZER_VERSION }
  withIndex((index) => upsertAnalysis(index, readyAnalysis('heard', heard)))
  expect((await send('GET', '/api/library/slices')).body).toMatchObject({ pendingCount: 2 })
})

test('a run is paused, resumed and cancelled', async () => {
  const { send } = await startTestServer({ recordings: [] })
  // Begun without any work behind it, this run stays active until `finishOk`, so the commands
  // can't race with its end.
  const run = beginAnalyzeRun({ percent: 10, force: false })
  const command = async (name: string) => (await send('POST', `/api/analyze/${name}`)).body
  expect(await command('pause')).toMatchObject({ ok: true, changed: true, state: 'paused' })
  // A command repeated is no error: the state stays as it is and `changed` is false.
  expect(await command('pause')).toMatchObject({ changed: false, state: 'paused' })
  expect(await command('resume')).toMatchObject({ changed: true, state: 'running' })
  // Cancelling only marks the run. It stays active until whoever does the work reports the end,
  // and only after that is a further cancel answered with 409.
  expect(await command('cancel')).toMatchObject({ changed: true, state: 'cancelled', run: { active: true } })
  run.finishOk(ended(true))
  expect(await send('POST', '/api/analyze/cancel')).toMatchObject({
    status: 409,
    body: { run: { active: false, state: 'cancelled' } },
  })
})

test('the share of the library chosen in setup waits for the first takes, and gives way to a run of the user', async () => {
  // Only `setTimeout` is faked, and before the server starts, so that the test alone decides when
  // the waiting share looks again.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { send } = await startTestServer({ recordings: [] })
  const finishSetup = () => send('POST', '/api/first-use/complete', { libraryPercent: 25 })
  const firstUse = () => beginAnalyzeRun({ percent: 100, force: false, kind: 'first-use' })

  // The first 5000 ms pass while the first-use run is active, so nothing begins. Its end doesn't
  // start the share either: that takes the next 5000 ms, after which the run over 25 % is there.
  const first = firstUse()
  await finishSetup()
  vi.advanceTimersByTime(5000)
  first.finishOk(ended())
  expect(analyzeRunSnapshot()?.kind).toBe('first-use')
  vi.advanceTimersByTime(5000)
  expect(analyzeRunSnapshot()).toMatchObject({ kind: 'library', percent: 25 })
  await expect.poll(() => analyzeRunSnapshot()?.state).toBe('done')

  const second = firstUse()
  await finishSetup()
  second.finishOk(ended())
  // The user's run begins before the waiting share gets its turn, and that drops the share for
  // good: a minute after this run has ended, it's still the latest one.
  const own = beginAnalyzeRun({ percent: 5, force: false })
  vi.advanceTimersByTime(5000)
  own.finishOk(ended())
  vi.advanceTimersByTime(60_000)
  expect(analyzeRunSnapshot()?.runId).toBe(own.runId)
})
