import { EventEmitter } from 'node:events'
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useNotes } from '../../test/notesApp.ts'
import { markProcessingRequestHonoured, recordProcessingRequest } from '../database/processingRequests.ts'
import { withIndex } from '../database/withIndex.ts'
import { type LogFields, logger } from '../diagnostics/logger.ts'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import type { PassControl } from '../runtime/passControl.ts'
import { writeSettings } from '../settings/settings.ts'
import { readTelemetryState } from '../telemetry/counters.ts'
import { startWatcherDaemon, type WatcherOptions } from './daemon.ts'

const memoFolder = join(WORKBENCH_HOME, 'Recordings')
const SECOND = 1000

beforeEach(() => {
  // Has to come before a watcher starts, as timers made earlier would run on real time.
  vi.useFakeTimers()
  mkdirSync(memoFolder, { recursive: true })
})

afterEach(() => {
  vi.useRealTimers()
  rmSync(WORKBENCH_HOME, { recursive: true, force: true })
})

/** Work that ends when the test says so. */
function longWork(result: unknown = {}) {
  // Each call adds its own resolver, and `end` settles the oldest call still open. Advancing by 0
  // ms then lets the code that awaited it go on before the test looks again.
  const ends: (() => void)[] = []
  const work = vi.fn((_control?: PassControl) => new Promise((resolve) => ends.push(() => resolve(result))))
  const end = async () => {
    ends.shift()?.()
    await vi.advanceTimersByTimeAsync(0)
  }
  return { work, end }
}

/**
 * Stands in for the watcher of node:fs: `change` calls the daemon's listener directly, and an
 * emitted "error" plays a watch that breaks.
 */
class TestWatch extends EventEmitter {
  readonly change: (name: string | null) => void
  readonly close = vi.fn()

  constructor(onChange: (event: string, name: string | null) => void) {
    super()
    this.change = (name) => onChange('change', name)
  }
}

/** A watcher of a folder in which only the test changes something. Its passes are told by the reason of each. */
function startWatcher(options: WatcherOptions = {}) {
  const logged: { event: string; fields: LogFields }[] = []
  for (const level of ['info', 'warn', 'error'] as const) {
    vi.spyOn(logger, level).mockImplementation((event, fields = {}) => void logged.push({ event, fields }))
  }
  const watches: TestWatch[] = []
  // The options of a test are spread last and so replace these defaults. Without a catch-up at the
  // start, the first pass is one that the test itself brought about.
  const watcher = startWatcherDaemon({
    recordingsDir: memoFolder,
    onProcess: async () => ({ processed: 0 }),
    skipInitialCatchUp: true,
    watchFn(_folder, _options, onChange) {
      const watch = new TestWatch(onChange)
      watches.push(watch)
      return watch
    },
    ...options,
  })
  const fieldsOf = (name: string) => logged.flatMap(({ event, fields }) => (event === name ? [fields] : []))
  return {
    ...watcher,
    watches,
    logged,
    // A folder that is armed again gets a new watch, so changes go to the newest. Before there is
    // one, this does nothing.
    change: (name: string | null) => watches.at(-1)?.change(name),
    fieldsOf,
    passes: () => fieldsOf('watch.run.start').map(({ reason }) => reason),
  }
}

const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * SECOND)

test('a burst of changes brings about one pass, 8 seconds after the last of them', async () => {
  const { change, passes, stop } = startWatcher()
  // The changes come at seconds 0, 7 and 14, each before the quiet period of the one before has
  // run out. At second 21 nothing has run yet; at 22, which is 14 + 8, the pass starts and carries
  // the name of the last change.
  for (const name of ['1.m4a', '2.m4a', '3.m4a']) {
    change(name)
    await pass(7)
  }
  expect(passes()).toEqual([])
  await pass(1)
  expect(passes()).toEqual(['fs:3.m4a'])
  stop()
})

// Upper case counts as well, and so does a change without a name, as it may have been a recording.
// The -shm file, a temporary name and a name without a dot bring no pass.
test.each([
  ['20260320 200000-1A2B3C4D.M4A', true],
  ['memo.qta', true],
  ['CloudRecordings.db', true],
  ['CloudRecordings.db-wal', true],
  [null, true],
  ['CloudRecordings.db-shm', false],
  ['memo.m4a.tmp', false],
  ['m4a', false],
])('a change of %s: a pass is due: %s', async (name, isDue) => {
  const { change, passes, stop } = startWatcher()
  change(name)
  await pass(8)
  expect(passes()).toHaveLength(isDue ? 1 : 0)
  stop()
})

test('however often a pass is asked for while one runs, one follows, after the quiet period', async () => {
  const { work, end } = longWork()
  const { wake, passes, stop } = startWatcher({ onProcess: work })
  wake('first')
  await pass(8)
  // Read through the control that the running pass was given: it turns true once another request
  // has sat out its quiet period while this pass still runs.
  const isAwaited = () => work.mock.lastCall?.[0]?.isAwaited?.()
  expect(isAwaited()).toBe(false)
  for (const reason of ['second', 'third']) {
    wake(reason)
    await pass(9)
  }
  expect(passes()).toEqual(['first'])
  expect(isAwaited()).toBe(true)
  // This one still waits when the pass ends, and the rerun takes its place.
  wake('fourth')
  // The fourth wake comes at second 26 and would be due at 34. The first pass ends at 30, and the
  // rerun starts the quiet period over, so the one further pass comes at 38.
  await pass(4)
  await end()
  await pass(7)
  expect(passes()).toEqual(['first'])
  await pass(1)
  expect(passes()).toEqual(['first', 'coalesced'])
  await end()
  await pass(60)
  expect(passes()).toHaveLength(2)
  stop()
})

test('at the start and every five minutes the sync steps run in their order, then a pass', async () => {
  writeSettings({ appleNotesSyncEnabled: true })
  const order: string[] = []
  const step =
    (name: string) =>
    async (...given: unknown[]) =>
      void order.push([name, ...given].join(' '))
  const { passes, fieldsOf, stop } = startWatcher({
    skipInitialCatchUp: false,
    onDeviceSync: step('device'),
    // Notes its call before it fails, so the order below shows both that it ran and that the
    // container step and the pass still came after it.
    onAppleNotesSync: async (...given) => {
      await step('notes')(...given)
      throw new Error('Notes is not allowed')
    },
    onContainerSync: step('container'),
    onProcess: async () => void order.push('pass'),
  })
  await pass(0)
  expect(order.splice(0)).toEqual(['device', 'notes startup', 'container startup', 'pass'])
  expect(fieldsOf('watch.apple_notes_sync.failed')).toEqual([
    { reason: 'startup', message: 'Notes is not allowed' },
  ])
  // The switches are read anew in each round, so this takes effect without a restart.
  writeSettings({ appleNotesSyncEnabled: false, syncContainerEnabled: false })
  await pass(300)
  // The round at second 300 only asks for its pass, which follows 8 seconds later. At the start
  // the pass came directly after the steps.
  expect(order.splice(0)).toEqual(['device'])
  await pass(8)
  expect(passes()).toEqual(['startup', 'safety_poll'])
  expect(readTelemetryState().counters.deviceSyncRuns).toBe(2)
  stop()
})

test('the start opens Notes, and from then on it’s only read while the user has it open', async () => {
  vi.useRealTimers()
  // Only the interval is faked, so that the safety poll can be set off by hand while the Notes
  // sync runs on real time. whenIdle then waits for that work, but not for a quiet period.
  vi.useFakeTimers({ toFake: ['setInterval'] })
  const { state } = useNotes([{ name: 'iCloud' }])
  const open = join(state, 'notes.open')
  writeSettings({ appleNotesSyncEnabled: true })
  const { whenIdle, fieldsOf, stop } = startWatcher({
    skipInitialCatchUp: false,
    skipDeviceSync: true,
    skipContainerSync: true,
  })
  await whenIdle()
  expect(existsSync(open)).toBe(true)
  rmSync(open)
  vi.advanceTimersByTime(300 * SECOND)
  await whenIdle()
  expect(existsSync(open)).toBe(false)
  writeFileSync(open, '')
  vi.advanceTimersByTime(300 * SECOND)
  await whenIdle()
  expect(fieldsOf('watch.apple_notes_sync.done')).toMatchObject([
    { reason: 'startup', result: { ok: true, skipped: false } },
    { reason: 'safety_poll', result: { ok: true, skipped: true, reason: 'notes_closed' } },
    { reason: 'safety_poll', result: { ok: true, skipped: false } },
  ])
  stop()
})

test('a sync step that still runs from the last time is passed over', async () => {
  const { work, end } = longWork()
  const { passes, stop } = startWatcher({ onDeviceSync: work, skipContainerSync: true })
  await pass(600)
  // The rounds at seconds 300 and 600 both came to this step, but the call from the first was
  // still open.
  expect(work).toHaveBeenCalledTimes(1)
  await end()
  await pass(300)
  expect(work).toHaveBeenCalledTimes(2)
  await end()
  // Both rounds have asked for their pass by second 600, and one quiet period serves them, so it
  // runs at 608. The round at 900 has only just asked.
  expect(passes()).toEqual(['safety_poll'])
  stop()
})

test('a folder that is not there yet is tried again, less and less often, and its first memos are not missed', async () => {
  rmSync(memoFolder, { recursive: true })
  const { change, fieldsOf, passes, watches, stop } = startWatcher()
  expect(fieldsOf('watch.store_missing')).toHaveLength(1)
  // The waits double: after the failure at the start, attempts 2, 3 and 4 come at seconds 2, 6 and
  // 14. The next wait is 16 seconds, so the folder made at 14 is found at 30, not at 29.
  await pass(2 + 4 + 8)
  expect(fieldsOf('watch.fs_retry_failed')).toMatchObject([{ attempt: 2 }, { attempt: 3 }, { attempt: 4 }])
  mkdirSync(memoFolder)
  await pass(15)
  expect(watches).toHaveLength(0)
  await pass(1)
  expect(fieldsOf('watch.fs_started')).toEqual([
    { recordingsDir: memoFolder, reason: 'retry', afterFailures: 4 },
  ])
  await pass(8)
  // Memos that arrived before the watch stood told nobody, so arming it after failures asks for a
  // pass by itself.
  expect(passes()).toEqual(['fs_rearmed'])

  // A watch that breaks is made anew at the first pace again.
  watches[0]?.emit('error', new Error('gone'))
  await pass(2)
  expect(watches).toHaveLength(2)
  change('new.m4a')
  await pass(8)
  expect(passes()).toEqual(['fs_rearmed', 'fs:new.m4a'])
  stop()
})

test('only another set of open requests wakes the watcher', async () => {
  const ask = (sourceId: string) =>
    withIndex((index) =>
      recordProcessingRequest(index, {
        sourceId,
        requestedAt: new Date().toISOString(),
        requestedBy: 'phone',
      }),
    )
  const settle = (sourceId: string) =>
    withIndex((index) => markProcessingRequestHonoured(index, sourceId, new Date().toISOString()))
  ask('a')
  const { fieldsOf, passes, stop } = startWatcher({ skipInitialCatchUp: false })
  await pass(60)
  expect(passes()).toEqual(['startup', 'request'])
  for (const change of [
    () => {},
    () => ask('b'),
    () => settle('a'),
    () => settle('b'),
    () => {},
    () => ask('b'),
  ]) {
    change()
    await pass(300)
  }
  const wakes = fieldsOf('watch.request.wake').map(({ sourceIds }) => sourceIds)
  // Each change gets one safety poll. An unchanged set wakes nobody, nor does one that has become
  // empty. "b" alone counts twice, since the set was empty in between.
  expect(wakes).toEqual([['a'], ['a', 'b'], ['b'], ['b']])
  stop()
})

test('the title model is released a minute after the last pass that had something to do', async () => {
  const onTitleModelIdle = vi.fn(async () => {})
  // The passes run at seconds 8, 38 and 68. The release comes at 98, a minute after the second;
  // had the third counted, which processed nothing, it would come at 128.
  const results = [{ processed: 2 }, { processed: 1 }, { processed: 0 }]
  const { wake, stop } = startWatcher({ onTitleModelIdle, onProcess: async () => results.shift() })
  for (const _pass of [1, 2, 3]) {
    wake('test')
    await pass(30)
  }
  // The second ended 52 seconds ago.
  await pass(7)
  expect(onTitleModelIdle).not.toHaveBeenCalled()
  await pass(1)
  expect(onTitleModelIdle).toHaveBeenCalledTimes(1)
  stop()
})

test('the import folder follows its setting', async () => {
  const folders = ['one', 'two'].map((name) => join(WORKBENCH_HOME, name))
  for (const folder of folders) mkdirSync(folder)
  const { fieldsOf, stop } = startWatcher({ skipDeviceSync: true, skipContainerSync: true })
  // The setting is looked up when the folder is armed, so each new path takes hold at the next
  // safety poll.
  for (const importFolderPath of folders) {
    writeSettings({ importFolderPath })
    await pass(300)
  }
  writeSettings({ importFolderPath: null })
  await pass(300)
  expect(fieldsOf('watch.import_fs_started').map(({ importFolderPath }) => importFolderPath)).toEqual(folders)
  expect(fieldsOf('watch.import_cleared').map(({ reason }) => reason)).toEqual(['startup', 'safety_poll'])
  stop()
})

test('folders that went away are watched again once they are back', async () => {
  const importFolderPath = join(WORKBENCH_HOME, 'Drive')
  const folders = [memoFolder, importFolderPath]
  mkdirSync(importFolderPath)
  const { change, fieldsOf, passes, watches, stop } = startWatcher({
    importFolderPath,
    skipContainerSync: true,
  })
  for (const folder of folders) rmSync(folder, { recursive: true })
  await pass(300)
  expect(watches[0]?.close).toHaveBeenCalledTimes(1)
  expect(fieldsOf('watch.store_missing')).toHaveLength(1)
  expect(fieldsOf('watch.import_missing')).toHaveLength(1)
  for (const folder of folders) mkdirSync(folder)
  await pass(2)
  change('new.m4a')
  await pass(8)
  // The poll at second 300 had asked for a pass, too. The change at 302 starts the quiet period
  // again and puts its own reason in place, so one pass runs at 310.
  expect(passes()).toEqual(['fs:new.m4a'])
  await pass(290)
  expect(fieldsOf('watch.import_fs_started')).toHaveLength(2)
  stop()
})

test('a day on which nothing changes takes a line an hour in the log', async () => {
  const nothing = { processed: 0, failed: 0, ids: [] as string[] }
  const onProcess = vi.fn(async () => nothing)
  const { logged, stop } = startWatcher({
    onProcess,
    onDeviceSync: async () => ({ skipped: true }),
    // The time and the duration differ in each result, yet that alone must not count as news.
    onContainerSync: async (trigger) => ({
      pass: { at: new Date().toISOString(), trigger, durationMs: performance.now(), peers: 2 },
    }),
  })
  const hour = 3600
  // The first results are news in themselves, so the first hour is left out of the count.
  await pass(hour)
  logged.length = 0
  await pass(24 * hour)
  expect(onProcess.mock.calls.length).toBeGreaterThan(280)
  // Built to the length of the log, so this checks only what the lines say; their number is
  // checked next. None carries a result.
  expect(logged).toEqual(
    Array.from({ length: logged.length }, () => ({
      event: 'watch.run.done',
      fields: { reason: 'safety_poll' },
    })),
  )
  expect([23, 24]).toContain(logged.length)

  logged.length = 0
  const found = { ...nothing, processed: 1, ids: ['A'] }
  onProcess.mockResolvedValueOnce(found)
  await pass(300)
  expect(logged[0]).toEqual({ event: 'watch.run.done', fields: { reason: 'safety_poll', result: found } })
  stop()
})

test('a watcher that is stopped ends after the take in hand, and leaves nothing behind', async () => {
  const { work, end } = longWork({ processed: 1 })
  const sync = longWork()
  const { wake, watches, whenIdle, passes, stop } = startWatcher({
    onProcess: work,
    onDeviceSync: sync.work,
    skipContainerSync: true,
  })
  // Brings about three states before the stop: a pass and a device sync that both run, a second
  // wake whose quiet period is over, and a third still within its own.
  wake('first')
  await pass(300)
  wake('second')
  await pass(8)
  wake('third')
  const control = work.mock.lastCall?.[0]
  expect(control?.shouldStop()).toBe(false)
  stop()
  expect(control?.shouldStop()).toBe(true)
  expect(watches[0]?.close).toHaveBeenCalledTimes(1)

  const idle = vi.fn()
  whenIdle().then(idle)
  await end()
  // The pass has ended, but the device sync still runs, and whenIdle waits for both.
  expect(idle).not.toHaveBeenCalled()
  await sync.end()
  expect(idle).toHaveBeenCalledTimes(1)
  // No timer is left of the third wake, the safety poll or the title model, although the pass
  // reported a processed take.
  expect(vi.getTimerCount()).toBe(0)
  wake('fourth')
  await pass(600)
  expect(passes()).toEqual(['first'])
})
