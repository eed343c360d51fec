/*
 * Runs the watcher within the test's own process, on a library that it can't work on or that turns
 * so while it runs, and checks that it logs this once, waits and ends with code 1. Fake timers
 * make the wait short, and a mocked `process.exit` notes the end without ending the tests. What a
 * case needs in the home folder is made before the watcher starts, or changed under it once it has
 * done a run.
 */
import { mkdirSync, readFileSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { CURRENT_SCHEMA_VERSION } from '../database/migrations.ts'
import { setUserVersion } from '../database/runMigrations.ts'
import { withIndex } from '../database/withIndex.ts'
import { LOG_ROTATE_BYTES, logger } from '../diagnostics/logger.ts'
import { WORKBENCH_HOME, WORKBENCH_INDEX_DB_PATH } from '../filesystem/paths.ts'
import { removeFolder } from '../filesystem/tempFolder.ts'
import { readProfileStamp, writeProfileStamp } from '../profile/stamp.ts'
import { AGENT_LOGS } from './launchAgent.ts'
import { runWatcher } from './runWatcher.ts'

const NEWER = CURRENT_SCHEMA_VERSION + 1
const updateLibrary = () => withIndex((index) => setUserVersion(index, NEWER))

beforeEach(() => removeFolder(WORKBENCH_HOME))

/**
 * To be called before `runWatcher`, since only timers set after this are fake. As the mocked exit
 * returns, the process outlives its own end and time can be moved on past it.
 */
function watchTheWatcher() {
  vi.useFakeTimers()
  const events: string[] = []
  for (const level of ['info', 'error'] as const) {
    vi.spyOn(logger, level).mockImplementation((event) => void events.push(event))
  }
  const exit = vi.spyOn(process, 'exit').mockImplementation((() => {}) as never)
  // The signals are those of this process, too.
  vi.spyOn(process, 'once').mockReturnThis()
  onTestFinished(() => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  })
  return { events, exit }
}

test.each([
  ['an index of a newer version', updateLibrary],
  ['a stamp of a newer version', () => writeProfileStamp({ appVersion: '9.0.0', schemaVersion: NEWER })],
  [
    'an index that is none',
    () => {
      mkdirSync(dirname(WORKBENCH_INDEX_DB_PATH), { recursive: true })
      writeFileSync(WORKBENCH_INDEX_DB_PATH, 'a letter to my brother')
    },
  ],
])('%s is left alone; the watcher says so once and ends after five minutes', async (_name, make) => {
  make()
  const stamp = readProfileStamp()
  // Where there is a stamp, it is what gets compared, and the index file, which need not exist
  // then, isn't read.
  const index = () => (stamp ? null : readFileSync(WORKBENCH_INDEX_DB_PATH))
  const before = index()
  const { events, exit } = watchTheWatcher()
  await runWatcher()
  // Together with the 1000 ms below this makes 300,000, the five minutes of `giveUp`: one second
  // before them nothing has ended yet.
  await vi.advanceTimersByTimeAsync(299_000)
  expect(events).toEqual(['watch.daemon.starting', 'watch.daemon.no_library'])
  expect(exit).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(exit).toHaveBeenCalledWith(1)
  expect([readProfileStamp(), index()]).toEqual([stamp, before])
})

test('a library that is updated while the watcher runs makes room for the next watcher', async () => {
  const { events, exit } = watchTheWatcher()
  await runWatcher()
  // The version may only rise after a whole run, or the watcher would already give up at its
  // start, as in the cases above.
  while (!events.includes('watch.run.done')) await vi.advanceTimersByTimeAsync(10)
  updateLibrary()
  while (exit.mock.calls.length === 0) await vi.advanceTimersByTimeAsync(10_000)
  expect(exit).toHaveBeenCalledWith(1)
  expect(events.filter((event) => event === 'watch.daemon.no_library')).toHaveLength(1)
})

test('a watcher that can do nothing else still keeps the logs that launchd writes from growing', async () => {
  updateLibrary()
  watchTheWatcher()
  mkdirSync(dirname(AGENT_LOGS.out), { recursive: true })
  const fill = (path: string) => {
    writeFileSync(path, '')
    // Lengthens the empty file to one byte over the limit, without that much having to be written.
    truncateSync(path, LOG_ROTATE_BYTES + 1)
  }
  fill(AGENT_LOGS.out)
  await runWatcher()
  expect(statSync(AGENT_LOGS.out).size).toBe(0)
  fill(AGENT_LOGS.err)
  // Filled after the first look, this log has to wait for the next one, an hour later. The mocked
  // exit lets the hour pass, though the watcher gives up after five minutes.
  await vi.advanceTimersByTimeAsync(3_600_000)
  const older = AGENT_LOGS.err.replace('err.log', 'err.1.log')
  expect([AGENT_LOGS.err, older].map((path) => statSync(path).size)).toEqual([0, LOG_ROTATE_BYTES + 1])
})
