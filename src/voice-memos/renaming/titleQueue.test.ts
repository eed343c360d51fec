import { existsSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { contentOf, makeMemoStore, storePath } from '../../../test/memoStore.ts'
import { useStandIns } from '../../../test/standIns.ts'
import { pretendPlatform } from '../../runtime/hostPlatform.ts'
import { readSettings, writeSettings } from '../../settings/settings.ts'
import { SYNCED_STORE_DEVICE_ID } from '../../shared/sourceIds.ts'
import {
  enqueueTitleSync,
  getTitleSyncStatusMap,
  hasPendingTitleSyncJobs,
  type TitleSyncJobStatus,
} from './titleQueue.ts'
import { syncTitleToPhoneIfEnabled, type TitlePushRequest } from './titleSync.ts'

// So that its waits, too, follow the clock of these tests.
vi.mock('node:timers/promises', () => ({
  // The global `setTimeout` is looked up at each call, so it's the faked one once `beforeEach` has
  // run.
  setTimeout: (ms: number) => new Promise((resolve) => setTimeout(resolve, ms)),
}))

// Fifty names are hundreds of commands one after the other, which a busy machine takes minutes to start.
vi.setConfig({ testTimeout: 600_000 })

/**
 * As long as failed names stay in the status map, which the end of the test with fifty names
 * relies on.
 */
const HANGING_MS = 90_000

/** On the real clock, so that the commands get their time. */
const realTimeout = setTimeout
const pause = () => new Promise((resolve) => realTimeout(resolve, 5))

// Only these timers are faked, so processes and their output still go on in real time. Vitest
// calls the returned function after each test.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  pretendPlatform('darwin')
  // Not verified at first, so that a push from a batch is turned down, and a test can see the
  // first arrival change it.
  writeSettings({ syncTitlesToPhone: true, phoneTitleSyncVerified: false })
  return () => {
    pretendPlatform()
    vi.useRealTimers()
  }
})

const pushOf = (at: number, newTitle: string, more: Partial<TitlePushRequest> = {}): TitlePushRequest => ({
  deviceId: SYNCED_STORE_DEVICE_ID,
  sourceId: `memo-${at}`,
  currentAppleTitle: null,
  newTitle,
  ...more,
})

/**
 * Pipes count as well as processes, because output may still be on its way after a command has
 * ended.
 */
const countChildren = () =>
  process.getActiveResourcesInfo().filter((name) => /^(Process|Pipe)Wrap$/.test(name)).length

/** Before any of them has started. */
const idle = countChildren()

function useVoiceMemos() {
  const mac = useStandIns()
  const file = (name: string) => join(mac.state, name)

  /** Time passes only while no command is at work or one hangs, so it doesn't matter how busy this machine is. */
  async function pass(isOver: () => boolean) {
    // Gathers the last state seen of each job. The queue forgets a synced one after 20 seconds of
    // the faked clock, long before fifty are through.
    const seen: Record<string, TitleSyncJobStatus> = {}
    for (;;) {
      // Read before the check for the end, so that the final states are in the answer, too.
      Object.assign(seen, getTitleSyncStatusMap())
      if (isOver()) return seen
      if (existsSync(file('hanging'))) {
        // Only what was seen: a command that says so just now would hang for good.
        rmSync(file('hanging'))
        // One leap that lets the time limit of the hanging command run out.
        vi.advanceTimersByTime(HANGING_MS)
      } else if (countChildren() <= idle) vi.advanceTimersByTime(500)
      // Gives the event loop a real turn. Without it neither the output nor the end of a command
      // would ever be noticed.
      await pause()
    }
  }
  return { ...mac, file, pass, passAll: () => pass(() => !hasPendingTitleSyncJobs()) }
}

const titles = () => contentOf().ZCLOUDRECORDING?.map((row) => row.ZENCRYPTEDTITLE)

test('the app itself never has a name written into Voice Memos', () => {
  expect(syncTitleToPhoneIfEnabled(pushOf(0, 'Quay', { force: true }))).toEqual({
    result: 'skipped_disabled',
  })
  expect([getTitleSyncStatusMap(), hasPendingTitleSyncJobs()]).toEqual([{}, false])
})

test('fifty names come to their end, whatever becomes of the commands that write them', async () => {
  const memos = useVoiceMemos()
  const before = Array.from({ length: 50 }, (_, at) => `New Recording ${at}`)
  await makeMemoStore(before)
  // Each fifth name hangs, the next is killed, and the one after that is refused. So is moving the window, at first.
  const osascript = `
    case "$1 $3" in
      '- '*[05]) touch '${memos.file('hanging')}'; exec sleep 1000 ;;
      '- '*[16]) kill -9 $$ ;;
      '- '*[27]) echo 'execution error: not authorized (-1743)' >&2; exit 1 ;;
    esac
    case "$2" in
      '-- park-window'*) touch '${memos.file('hanging')}'; exec sleep 1000 ;;
    esac
    exec '${memos.pathOf('osascript')}' "$@"`
  memos.replace('osascript', osascript)

  // All fifty are queued in one go: the worker first awaits the check of the screen lock, so it
  // can't take a job before this line is done.
  const outcomes = before.map((_, at) => enqueueTitleSync(pushOf(at, `Song ${at}`)).result)
  expect(new Set(outcomes)).toEqual(new Set(['queued']))
  const seen = await memos.passAll()
  // The last digit of the name decides: Song 15 hangs, Song 16 is killed, Song 17 is refused, and
  // Song 18 and Song 19 arrive.
  expect(Object.values(seen).map(({ state }) => state)).toEqual(
    before.map((_, at) => (at % 5 < 3 ? 'failed' : 'synced')),
  )
  expect([0, 1, 2].map((at) => seen[`memo-${at}`]?.error)).toEqual([
    'failed: Voice Memos rename timed out. Grant Automation/Accessibility permission and retry.',
    'failed: Voice Memos UI rename failed: osascript exited with code unknown',
    expect.stringMatching(/^not_authorized: /),
  ])
  expect(titles()).toEqual(before.map((title, at) => (at % 5 < 3 ? title : `Song ${at}`)))
  // It wasn't running before the first name, so it mustn't be left running after the last.
  expect(existsSync(memos.file('memos.running'))).toBe(false)
  expect(readSettings().phoneTitleSyncVerified).toBe(true)

  // Failed names go once they are older than 90 seconds, not when they are exactly that old, hence
  // the one millisecond more.
  vi.advanceTimersByTime(HANGING_MS + 1)
  expect(getTitleSyncStatusMap()).toEqual({})
})

test('names wait while the screen is locked, and the last one asked for is the one that stays', async () => {
  const memos = useVoiceMemos()
  await makeMemoStore(['New Recording 1', 'New Recording 2'])
  writeFileSync(memos.file('memos.running'), '')
  memos.answer('ioreg', '  "CGSSessionScreenIsLocked" = Yes')
  enqueueTitleSync(pushOf(0, 'Quay'))
  enqueueTitleSync(pushOf(1, 'Harbour'))
  const stateOf = (at: number) => getTitleSyncStatusMap()[`memo-${at}`]?.state
  // The worker defers all queued jobs in one sweep, so the first one has to be deferred as well.
  await memos.pass(() => stateOf(1) === 'deferred')
  expect(stateOf(0)).toBe('deferred')
  memos.answer('ioreg', '  "CGSSessionScreenIsLocked" = No')

  await memos.pass(() => stateOf(0) === 'syncing')
  // Both come while Quay is being written, so they wait within the running job, where Shore takes
  // the place of Pier.
  const again = ['Pier', 'Shore'].map((title) => enqueueTitleSync(pushOf(0, title)))
  expect(again).toEqual([{ result: 'queued' }, { result: 'queued' }])
  expect(stateOf(0)).toBe('syncing')
  await memos.pass(() => stateOf(0) === 'synced')
  // The newer name of a running job goes to the front of the queue. Shore is therefore written
  // before Harbour gets its turn.
  expect(stateOf(1)).toBe('queued')
  await memos.pass(() => stateOf(1) === 'syncing')
  // The same name once more while it is on its way: it's dropped when the first one succeeds.
  enqueueTitleSync(pushOf(1, 'Harbour'))
  await memos.passAll()
  expect(stateOf(1)).toBe('synced')
  expect(titles()).toEqual(['Shore', 'Harbour'])
  // It ran before, so it's left running, with its window where it was.
  expect(existsSync(memos.file('memos.running'))).toBe(true)
})

test('a name counts as arrived once Voice Memos has written it down', async () => {
  const memos = useVoiceMemos()
  await makeMemoStore(['New Recording 1'])
  writeFileSync(memos.file('memos.slow'), '')
  enqueueTitleSync(pushOf(0, 'Quay', { additionalFindTitles: ['Never shown'], previousTitle: ' Old ' }))
  const job = () => getTitleSyncStatusMap()['memo-0']
  await memos.pass(() => job()?.state === 'applied_pending')
  expect(job()).toEqual({
    sourceId: 'memo-0',
    newTitle: 'Quay',
    previousTitle: 'Old',
    state: 'applied_pending',
    updatedAt: expect.any(String),
  })
  // A new store with the name in it plays the part of Voice Memos saving. The next recheck finds
  // it there.
  await makeMemoStore(['Quay'])
  await memos.passAll()
  expect(job()?.state).toBe('synced')
})

test.each<[string, Partial<TitlePushRequest>, string]>([
  ['an imported recording', { deviceId: 'import-folder' }, 'skipped_not_synced_store'],
  ['a blank name', { newTitle: ' ' }, 'skipped_same_title'],
  ['a machine title before any was seen to arrive', { fromBatch: true }, 'skipped_batch_unverified'],
  [
    'the name that it has',
    { newTitle: ' New Recording 1 ', fromBatch: true, force: true },
    'skipped_same_title',
  ],
  ['a recording without any name', { sourceId: 'memo-9' }, 'skipped_no_find_title'],
])('nothing is queued for %s', async (_, more, result) => {
  await makeMemoStore(['New Recording 1'])
  expect(enqueueTitleSync(pushOf(0, 'Quay', more))).toEqual({ result })
  expect(hasPendingTitleSyncJobs()).toBe(false)
})

test('nothing is queued while the store cannot be read, or while names are to stay here', async () => {
  await makeMemoStore(['New Recording 1'])
  // Replaces the store with plain text, which SQLite refuses to read. The title passed along
  // doesn't help, as the push ends with the failed read.
  writeFileSync(storePath, 'no database'.repeat(100))
  const push = () => enqueueTitleSync(pushOf(0, 'Quay', { currentAppleTitle: 'New Recording 1' }))
  expect(push()).toEqual({ result: 'skipped_no_find_title', error: 'file is not a database' })
  writeSettings({ syncTitlesToPhone: false })
  // The setting is asked before the store is read, so the broken store no longer shows up as an
  // error.
  expect(push()).toEqual({ result: 'skipped_disabled' })
  expect(hasPendingTitleSyncJobs()).toBe(false)
})
