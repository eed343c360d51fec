import { setImmediate } from 'node:timers/promises'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { FUNNEL_PREFIX, parseStoredFunnel } from '../../control-plane/src/funnel.ts'
import { loadRecords } from '../../control-plane/src/spaces.ts'
import {
  parseStoredTelemetry,
  TELEMETRY_PREFIX,
  validateTelemetryPayload,
} from '../../control-plane/src/telemetry.ts'
import { madeUpSource, recordingOf } from '../../test/apiServer.ts'
import { startTestControlPlane } from '../../test/controlPlane.ts'
import { type Answer, startMirror } from '../../test/mirror.ts'
import { stopClock } from '../../test/stoppedClock.ts'
import { storeSungTake } from '../../test/sungTake.ts'
import { openTestIndex } from '../../test/testIndex.ts'
import { setRecordingLabels } from '../database/labels.ts'
import { updateUserTitle } from '../database/titleSuggestions.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import { Library } from '../library/library.ts'
import { resetSettingsCache, writeSettings } from '../settings/settings.ts'
import { dropHeldUsage, recordAnalyticsChoice } from './analyticsChoice.ts'
import { incrementTelemetryCounter, markAnalyticsChoiceMade, readTelemetryState } from './counters.ts'
import { flushTelemetryIfNeeded, startTelemetryScheduler } from './dailyReport.ts'
import { discardFunnelState, readFunnelState } from './funnelState.ts'
import { startFunnelWatch } from './funnelWatch.ts'
import { sendFunnelNow } from './sendFunnel.ts'
import { countFunnelError, markFunnelStep, noteSetupComplete, noteSetupScreenShown } from './setupFunnel.ts'

beforeEach(async () => {
  removeFolder(WORKBENCH_HOME)
  resetSettingsCache()
  discardFunnelState()
  // Ends the wait that the test before may have left.
  await sendFunnelNow()
  return () => vi.unstubAllEnvs()
})

/** One take that tells of its singer wherever it can. */
function privateLibrary() {
  const index = openTestIndex()
  storeSungTake(index, 'quay', ['Ruth waits at the quay'])
  updateUserTitle(index, 'quay', "Ruth's quay")
  setRecordingLabels(index, [{ sourceId: 'quay', tags: ['Keepers', 'Ruth'], note: 'for Ruth' }])
  const recording = recordingOf('quay', {
    title: "Ruth's quay",
    resolvedBackupPath: '/Users/ruth/quay.m4a',
    rawMetadata: { place: 'Quay' },
  })
  return {
    library: new Library(() => madeUpSource([recording])),
    withIndex: <T>(work: (given: typeof index) => T) => work(index),
  }
}

/** The bodies of all reports that leave this Mac. */
function watchReports() {
  const bodies: string[] = []
  const send = globalThis.fetch
  const spy = vi.spyOn(globalThis, 'fetch').mockImplementation((address, request) => {
    if (String(address).includes('/v1/telemetry')) bodies.push(String(request?.body))
    return send(address, request)
  })
  onTestFinished(() => spy.mockRestore())
  return bodies
}

async function useControlPlane() {
  const { origin, store } = await startTestControlPlane()
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  return {
    origin,
    days: () => loadRecords(store, TELEMETRY_PREFIX, parseStoredTelemetry),
    funnels: () => loadRecords(store, FUNNEL_PREFIX, parseStoredFunnel),
  }
}

test('what setup held goes with the choice and not before, and tells nothing of anybody or their songs', async () => {
  const { days, funnels } = await useControlPlane()
  const library = privateLibrary()
  const bodies = watchReports()
  const reportAll = () => Promise.all([sendFunnelNow(), flushTelemetryIfNeeded(library)])
  noteSetupScreenShown('models')
  countFunnelError('models', "Can't write /Users/ruth/models")
  incrementTelemetryCounter('trashActions', 2)
  onTestFinished(startFunnelWatch(library))
  await expect.poll(() => readFunnelState().steps).toHaveProperty(['keep.first'])
  await reportAll()
  expect(bodies).toEqual([])

  noteSetupComplete()
  await recordAnalyticsChoice(library)
  expect(bodies).toHaveLength(2)
  // A name with letters past f, which no random id can hold.
  expect(bodies.join()).not.toMatch(/ruth|quay|users/i)
  expect(await days()).toEqual([
    expect.objectContaining({
      snapshot: expect.objectContaining({ recordingCount: 1, titlesEdited: 1 }),
      events: expect.objectContaining({ trashActions: 2, analyzeRuns: 0 }),
    }),
  ])
  const [funnel] = await funnels()
  expect(funnel).toMatchObject({ librarySize: '1-50', errors: { models: { other: 1 } } })
  expect(Object.keys(funnel?.steps ?? {})).toEqual(
    expect.arrayContaining(['setup.show.done', 'import.first', 'transcribe.first', 'title.first']),
  )
  await sendFunnelNow()
  expect(bodies).toHaveLength(2)

  writeSettings({ usageAnalyticsEnabled: false })
  dropHeldUsage()
  markFunnelStep('play.first')
  incrementTelemetryCounter('trashActions')
  await reportAll()
  expect(bodies).toHaveLength(2)
})

test('a no while the report is still being signed keeps it here', async () => {
  await useControlPlane()
  const library = privateLibrary()
  const bodies = watchReports()
  markAnalyticsChoiceMade()
  markFunnelStep('play.first')
  const sending = Promise.all([sendFunnelNow(), flushTelemetryIfNeeded(library)])
  writeSettings({ usageAnalyticsEnabled: false })
  await sending
  expect(bodies).toEqual([])
})

test('a choice against it deletes what was held', async () => {
  await useControlPlane()
  const library = privateLibrary()
  const bodies = watchReports()
  noteSetupScreenShown('welcome')
  incrementTelemetryCounter('analyzeRuns')
  writeSettings({ usageAnalyticsEnabled: false })
  await recordAnalyticsChoice(library)
  expect(bodies).toEqual([])
  expect(readFunnelState()).toEqual({ steps: {}, errors: {} })
  expect(readTelemetryState()).toMatchObject({ analyticsChoiceMade: true, counters: { analyzeRuns: 0 } })
})

/** The counts are all that differs from one report to the next. */
const toldOf = (body: string) => {
  const check = validateTelemetryPayload(JSON.parse(body))
  if (!check.ok) throw new Error(check.error)
  const { reportDate, snapshot, events } = check.payload
  return [reportDate, snapshot?.recordingCount, events?.trashActions]
}

test('the library is told once a UTC day, and each count once, whatever the clock does', async () => {
  const setClock = (time: string) => vi.setSystemTime(new Date(`2026-03-${time}:00Z`))
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { origin } = await startMirror(Buffer.from('{}'))
  const library = privateLibrary()
  const bodies = watchReports()
  const flush = () => flushTelemetryIfNeeded(library)
  const trash = (amount: number) => incrementTelemetryCounter('trashActions', amount)
  markAnalyticsChoiceMade()

  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  setClock('01T23:50')
  await flush()
  trash(3)
  await Promise.all([flush(), flush()])
  await flush()
  // Put right, the clock stands before the last report.
  setClock('01T23:47')
  trash(1)
  await flush()
  expect(bodies.map(toldOf)).toEqual([
    ['2026-03-01', 1, undefined],
    ['2026-03-01', undefined, 3],
    ['2026-03-01', undefined, 1],
  ])
  const times = bodies.map((body) => JSON.parse(body).sentAt)
  expect(times).toEqual([...new Set(times)].sort())

  // A day offline.
  vi.stubEnv('PELLUCRANE_API_BASE', 'http://127.0.0.1:9')
  setClock('02T09:00')
  trash(5)
  await flush()
  expect(bodies).toHaveLength(3)
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  setClock('03T09:00')
  trash(2)
  await flush()
  expect(bodies.slice(3).map(toldOf)).toEqual([['2026-03-03', 1, 7]])
})

test('a change is told a quarter of a minute later, also one that comes while a report is on its way', async () => {
  const arrived: Parameters<Answer>[0][] = []
  const hold: Answer = (response) => void arrived.push(response)
  const { origin } = await startMirror(Buffer.from('{}'), (response) => response.end('{}'), hold, hold)
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  const bodies = watchReports()
  markAnalyticsChoiceMade()
  stopClock()

  markFunnelStep('play.first')
  vi.advanceTimersByTime(14_999)
  expect(vi.getTimerCount()).toBe(1)
  vi.advanceTimersByTime(1)
  await expect.poll(() => arrived.length).toBe(1)
  markFunnelStep('share.first')
  vi.advanceTimersByTime(15_000)
  arrived[0]?.end('{}')
  await expect.poll(() => vi.getTimerCount()).toBe(1)
  expect(readFunnelState().unsent).toBe(true)
  vi.advanceTimersByTime(15_000)
  await expect.poll(() => arrived.length).toBe(2)
  arrived[1]?.end('{}')
  await expect.poll(() => readFunnelState().unsent).toBe(false)
  expect(bodies.map((body) => Object.keys(JSON.parse(body).steps).sort())).toEqual([
    ['play.first'],
    ['play.first', 'share.first'],
  ])
})

test('the first report goes at the start, which doesn’t wait for the library to be counted', async () => {
  const { origin } = await startMirror(Buffer.from('{}'))
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  const counted = privateLibrary()
  const list = vi.spyOn(counted.library, 'list')
  const bodies = watchReports()
  markAnalyticsChoiceMade()
  stopClock()

  onTestFinished(startTelemetryScheduler(counted))
  expect(list).not.toHaveBeenCalled()
  await setImmediate()
  expect(list).toHaveBeenCalled()
  await expect.poll(() => bodies.map(toldOf)).toEqual([[expect.any(String), 1, undefined]])
})

test('counts that were on their way when the app was quit are told once', async () => {
  const { days, origin } = await useControlPlane()
  const library = privateLibrary()
  markAnalyticsChoiceMade()
  incrementTelemetryCounter('trashActions', 3)
  const send = globalThis.fetch
  let hasArrived = false
  const spy = vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, request) => {
    const reply = await send(address, request)
    if (!String(address).endsWith('/v1/telemetry')) return reply
    hasArrived = true
    return new Promise(() => {})
  })
  onTestFinished(() => spy.mockRestore())
  void flushTelemetryIfNeeded(library)
  await expect.poll(() => hasArrived).toBe(true)

  spy.mockRestore()
  incrementTelemetryCounter('trashActions')
  vi.resetModules()
  const started = await import('./dailyReport.ts')
  // It starts offline, and hears only later that the report had arrived.
  vi.stubEnv('PELLUCRANE_API_BASE', 'http://127.0.0.1:9')
  await started.flushTelemetryIfNeeded(library)
  vi.stubEnv('PELLUCRANE_API_BASE', origin)
  await started.flushTelemetryIfNeeded(library)
  const told = (await days()).map(({ events }) => events?.trashActions ?? 0)
  expect(told.reduce((sum, count) => sum + count)).toBe(4)
  expect(readTelemetryState()).toMatchObject({ counters: { trashActions: 0 } })
})
