/*
 * Plays about a month within one process by moving a fake clock, while file work and promises go
 * on in real time. The snapshot timer is started once and runs through three rounds, each of nine
 * days' sleep, one happening, twenty saves of the song and twelve hours awake. With the first 40
 * hours that makes 724 hours, and more pass while titles are thought of. Only at the end are
 * titles, snapshot gaps and index size checked.
 */
import { EventEmitter } from 'node:events'
import { setImmediate } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { takeDailySnapshots } from '../shell/dailySnapshots.ts'
import type { RunningApiServer } from '../src/api/server.ts'
import { builtAt } from '../src/app/buildInfo.ts'
import { getTitleSuggestionsByIds } from '../src/database/titleSuggestions.ts'
import { updateUserTranscript } from '../src/database/userTranscripts.ts'
import { withIndex } from '../src/database/withIndex.ts'
import { writeLibraryHorizon } from '../src/processing/libraryHorizon.ts'
import { processPendingWithGrouping } from '../src/processing/processPending.ts'
import { listSnapshots } from '../src/profile/snapshots.ts'
import { setLocalTitleBackend } from '../src/title/askTitleModel.ts'
import type { TitleWorkerOrder } from '../src/title/titleWorkerProtocol.ts'
import { createUtilityTitleBackend } from '../src/title/utilityTitleBackend.ts'
import { makeMemoLibrary, TITLE } from './memoLibrary.ts'
import { recordMemo } from './recordMemo.ts'

const HOUR_MS = 3_600_000
const YEARS_AHEAD = 4 * 365 * 24

const moveClock = (hours: number) => vi.setSystemTime(Date.now() + hours * HOUR_MS)

/** What was waited for when the Mac fell asleep is over when it wakes. */
function sleep(hours: number) {
  // Setting the time fires no timer, so the next one is run by hand, and its callback already sees
  // the later time.
  moveClock(hours)
  vi.advanceTimersToNextTimer()
}

/** Two nights pass while it thinks of a title. */
function startTitleProcess() {
  const events = new EventEmitter()
  const result = { title: TITLE, category: null, provider: 'local', model: 'made-up', latencyMs: 1 }
  async function think(id: number) {
    // This is the real setImmediate, so postMessage has returned before the nights pass and the
    // answer comes.
    await setImmediate()
    for (let night = 0; night < 2; night++) sleep(8)
    events.emit('message', { type: 'title', id, result })
  }
  return Object.assign(events, {
    postMessage(order: TitleWorkerOrder) {
      if (order.type === 'title') think(order.id)
      else if (order.type === 'unload') events.emit('exit', 0)
    },
    kill: () => events.emit('exit', 137),
  })
}

const bytesInIndex = () =>
  withIndex((index) => {
    const read = (name: string) => Number(index.pragma(name, { simple: true }))
    // SQLite keeps the pages of deleted rows in the file, so free ones are taken off: 100 pages
    // with 20 free, of 4096 bytes each, count as 327,680.
    return (read('page_count') - read('freelist_count')) * read('page_size')
  })

const SONG = Array.from({ length: 60 }, (_, line) => `Line ${line} of a song that takes a month`).join('\n')

/** It's saved at every pause. */
const writeOnSong = () =>
  withIndex((index) => {
    for (let save = 0; save < 20; save++) {
      updateUserTranscript(index, 'song', [{ t: 0, text: `${SONG}\nand its end ${Math.random()}` }])
    }
  })

test('after a month of nights, travels and wrong clocks every memo has its title, every day its snapshot, and the song no copy for each save', async () => {
  // setImmediate stays real, since the waits in this test depend on it. Timers must be faked
  // before anything sets one.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  setLocalTitleBackend(createUtilityTitleBackend({ fork: startTitleProcess }))
  onTestFinished(() => {
    setLocalTitleBackend(null)
    vi.unstubAllEnvs()
    vi.useRealTimers()
  })
  // A clock that is behind the app itself would count as wrong.
  vi.setSystemTime(new Date(new Date(builtAt()).getFullYear() + 1, 11, 17, 8))
  await makeMemoLibrary(['song'], new Date())

  const snapshots = new Set<string>()
  const hoursWithout = [0]
  /** Until the app has asked whether a snapshot is due, and taken it. */
  async function noteSnapshots() {
    // A pending timer is the sign that the app is done and waits again. If none were ever set,
    // this would go on until the test's time limit.
    do await setImmediate()
    while (vi.getTimerCount() === 0)
    const known = snapshots.size
    for (const { id } of listSnapshots()) snapshots.add(id)
    // Counts looks, not hours on the clock, so nine days asleep add at most one.
    hoursWithout.push(snapshots.size > known ? 0 : Number(hoursWithout.at(-1)) + 1)
  }
  async function stayAwake(hours: number) {
    for (let hour = 0; hour < hours; hour++) {
      vi.advanceTimersByTime(HOUR_MS)
      await noteSnapshots()
    }
  }

  writeOnSong()
  // The song is already in this figure. The 60 saves that follow would add over 130,000 bytes if
  // each left a copy, while the limit at the end is 44,180.
  const bytes = bytesInIndex()
  takeDailySnapshots({ server: { replacedBy: null } as RunningApiServer })
  await stayAwake(40)
  const happenings = [
    () => {
      vi.stubEnv('TZ', 'Pacific/Auckland')
      return processPendingWithGrouping()
    },
    () => {
      // The clock stays ahead through the next saves, twelve hours awake and nine days asleep,
      // until the third happening sets it back by the same amount.
      moveClock(YEARS_AHEAD)
      // Setup is finished.
      writeLibraryHorizon()
    },
    () => {
      moveClock(-YEARS_AHEAD)
      vi.stubEnv('TZ', 'America/Los_Angeles')
      recordMemo('in the new year', new Date())
      return processPendingWithGrouping()
    },
  ]
  for (const happen of happenings) {
    sleep(9 * 24)
    await noteSnapshots()
    await happen()
    writeOnSong()
    await stayAwake(12)
  }

  const titles = withIndex((index) => getTitleSuggestionsByIds(index, ['song', 'in the new year']))
  expect([...titles.values()].map(({ suggestedTitle }) => suggestedTitle)).toEqual([
    expect.stringContaining(TITLE),
    expect.stringContaining(TITLE),
  ])
  // A day, and one hour more because the test looks once an hour.
  expect(Math.max(...hoursWithout)).toBeLessThanOrEqual(25)
  // Room for what is known of the other memos, but not for a copy from each save.
  expect(bytesInIndex() - bytes).toBeLessThan(20 * SONG.length)
})
