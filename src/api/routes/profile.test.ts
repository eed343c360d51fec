/*
 * Tests Start over from request to emptied library: what it waits for, when it refuses, what it
 * saves first and what it leaves behind. The tests steer it through the hooks given to the server,
 * the registry of analyze runs and the set of takes in process, which the server shares with them
 * in one process. A restorePauseTimeoutMs of 0 makes it give up at once on whatever still works.
 * Whether resume was called tells a refusal from a library that was really emptied.
 */
import { EventEmitter, once } from 'node:events'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { SONGS } from '../../../scripts/sample-library/songs.ts'
import { openServerIndex, startTestServer } from '../../../test/apiServer.ts'
import { makeMemoLibrary } from '../../../test/memoLibrary.ts'
import { createOldIndex } from '../../../test/oldIndex.ts'
import { storeSungTake } from '../../../test/sungTake.ts'
import { openWorkbenchIndex } from '../../database/open.ts'
import { setUserVersion } from '../../database/runMigrations.ts'
import { listSongGroups } from '../../database/songGroups.ts'
import { getTitleSuggestion, updateUserTitle } from '../../database/titleSuggestions.ts'
import { getTranscript } from '../../database/transcripts.ts'
import { withIndex } from '../../database/withIndex.ts'
import { logger } from '../../diagnostics/logger.ts'
import { WORKBENCH_HOME, WORKBENCH_INDEX_DB_PATH } from '../../filesystem/paths.ts'
import { removeFolder } from '../../filesystem/tempFolder.ts'
import { isGroupingLibrary } from '../../grouping/refreshLibrary.ts'
import { markFirstUseComplete } from '../../profile/firstUse.ts'
import { DEFAULT_SNAPSHOTS_DIR, listSnapshots } from '../../profile/snapshots.ts'
import { readSettings, writeSettings } from '../../settings/settings.ts'
import type { AnalyzeRunSummary } from '../../shared/analyzeRun.ts'
import type { SnapshotList } from '../../shared/snapshots.ts'
import { analyzeRunSnapshot, beginAnalyzeRun } from '../analyzeRunRegistry.ts'
import { inFlightProcess } from './processing.ts'

const START_OVER = '/api/profile/start-over'

test('a Start over waits for all that works on the library, and leads back to setup', async () => {
  await makeMemoLibrary(['verse', 'chorus'])
  markFirstUseComplete()
  const happened: string[] = []
  const watcher = new EventEmitter()
  // Listens before anything can emit, since an event that nobody awaits yet would be lost.
  const passEnds = once(watcher, 'idle')
  const { send } = await startTestServer({
    pauseBackgroundWork: () => ({
      whenIdle: passEnds.then(() => happened.push('watcher idle')),
      resume: () => happened.push('watcher resumed'),
    }),
  })
  const index = openServerIndex()
  const lines = SONGS.flatMap((song) => song.lines).slice(0, 8)
  // The first two are memos of the library. take:1 is not, and its words are expected to outlive
  // the Start over.
  for (const id of ['verse', 'chorus', 'take:1']) storeSungTake(index, id, lines)
  const run = beginAnalyzeRun({ percent: 100, force: false })
  // Stands for a request in the middle of processing this take. It holds Start over back until
  // it's deleted below.
  inFlightProcess.add('verse')
  const grouping = send('POST', '/api/groups/refresh').then(() => happened.push('grouped'))
  // Start over has to find the grouping already under way, so the request for it must have got
  // that far.
  await expect.poll(isGroupingLibrary).toBe(true)

  // Not awaited, as it can't answer before the test has ended each piece of work.
  const startedOver = send('POST', START_OVER)
  expect(run.control.cancelled).toBe(false)
  watcher.emit('idle')
  // The run is told to stop only once the watcher is idle, because the library's work is ended
  // after that wait.
  await expect.poll(() => run.control.cancelled).toBe(true)
  const refused = { error: 'Pellucrane is starting over. Try again in a moment.', code: 'busy' }
  // Start over is still waiting for the run here, so a second one, a restore and a new note are
  // all turned away.
  for (const path of [START_OVER, '/api/snapshots/any/restore', '/api/new-note']) {
    expect(await send('POST', path)).toEqual({ status: 409, body: refused })
  }
  run.finishOk({ cancelled: true } as AnalyzeRunSummary)
  await grouping
  // Watcher, run and grouping are over, yet the words are still there, because the take in process
  // holds the emptying back.
  expect(getTranscript(index, 'verse')).not.toBeNull()
  inFlightProcess.delete('verse')

  expect(await startedOver).toMatchObject({
    status: 200,
    body: { ok: true, modelsRemoved: [], startup: { kind: 'ok' } },
  })
  // Sorted, as the two may end in either order. The watcher's resume must be missing: after an
  // emptied library it stays paused until setup has ended.
  expect(happened.toSorted()).toEqual(['grouped', 'watcher idle'])
  expect(listSongGroups(index)).toEqual([])
  expect(['verse', 'take:1'].map((id) => getTranscript(index, id) !== null)).toEqual([false, true])
  expect((await send('GET', '/api/startup')).body).toMatchObject({ kind: 'ok', firstUseComplete: false })

  // Typed words went with the transcripts, so there is a way back to them.
  const [kept] = listSnapshots()
  index.close()
  await send('POST', `/api/snapshots/${kept?.id}/restore`)
  // Read through a connection opened after the restore, as the one from before is closed.
  expect(getTranscript(openServerIndex(), 'verse')).not.toBeNull()
})

test('before a Start over all is saved where there is room, and Backups lists it', async () => {
  const resume = vi.fn()
  const { send } = await startTestServer({
    recordings: [],
    pauseBackgroundWork: () => ({ whenIdle: Promise.resolve(), resume }),
  })
  const drive = join(WORKBENCH_HOME, 'drive')
  mkdirSync(drive)
  // Each round finishes setup and writes the title anew, because the round before it emptied both.
  const startOver = async () => {
    await send('POST', '/api/first-use/complete')
    withIndex((index) => updateUserTitle(index, 'memo', 'Mine'))
    return send('POST', START_OVER)
  }
  const backups = async () => {
    const { folder, snapshots } = (await send('GET', '/api/snapshots')).body as SnapshotList
    return [folder, snapshots.map(({ reason }) => reason)]
  }
  await send('PUT', '/api/settings', { snapshotFolderPath: drive, autoPlayOnClick: true })
  await startOver()
  expect(await backups()).toEqual([drive, ['before-start-over']])
  // The chosen folder outlives the Start over, or Backups would look elsewhere for the copy. The
  // other setting is gone.
  expect(readSettings()).toEqual({ snapshotFolderPath: drive })

  // The folder can't be found, so the copy goes to the default one, and Backups must list that one
  // afterwards.
  writeSettings({ snapshotFolderPath: '/Volumes/drive that is away/snapshots' })
  await startOver()
  expect(await backups()).toEqual([DEFAULT_SNAPSHOTS_DIR, ['before-start-over']])

  removeFolder(DEFAULT_SNAPSHOTS_DIR)
  // A plain file where the folder should be makes creating it fail with EEXIST, so there is
  // nowhere left to save.
  writeFileSync(DEFAULT_SNAPSHOTS_DIR, '')
  expect(await startOver()).toEqual({
    status: 503,
    body: { error: expect.stringMatching(/^Nothing was changed.*: EEXIST/), code: 'no_copy' },
  })
  // Without a copy nothing may be emptied, so the title written just before is still there.
  expect(withIndex((index) => getTitleSuggestion(index, 'memo')?.suggestedTitle)).toBe('Mine')
  // Three Start overs so far, and only the refused one set the background work going again.
  expect(resume).toHaveBeenCalledOnce()

  // One that can't be read is kept whole, so that its user isn't kept out.
  writeFileSync(WORKBENCH_INDEX_DB_PATH, 'My words')
  // The file still blocks the snapshots folder, yet this is let through, where the readable
  // library was refused with 503.
  expect((await send('POST', START_OVER)).status).toBe(200)
})

test('a Start over gives up where the watcher hangs, instead of emptying the library long after', async () => {
  markFirstUseComplete()
  const resume = vi.fn()
  const { send } = await startTestServer({
    recordings: [],
    restorePauseTimeoutMs: 0,
    // A watcher that never gets idle. With a timeout of 0 the timer wins the race against it.
    pauseBackgroundWork: () => ({ whenIdle: new Promise(() => {}), resume }),
  })
  const index = openServerIndex()
  storeSungTake(index, 'verse', ['Low tide'])
  expect((await send('POST', START_OVER)).status).toBe(503)
  // A refusal leaves the library in use, so the paused work has to go on.
  expect(resume).toHaveBeenCalledOnce()
  expect(getTranscript(index, 'verse')).not.toBeNull()
})

test('work that begins while the way back is saved isn’t met by a Start over either', async () => {
  markFirstUseComplete()
  const { send } = await startTestServer({ recordings: [], restorePauseTimeoutMs: 0 })
  const index = openServerIndex()
  storeSungTake(index, 'verse', ['Low tide'])
  // Puts a take in process at the moment the copy is reported as saved. That falls between the two
  // checks for running work: the first finds nothing, and the second has to find this.
  vi.spyOn(logger, 'info').mockImplementation((event) => {
    if (event === 'snapshot.saved') inFlightProcess.add('verse')
  })
  // The set belongs to the module, so an id left in it would hold up whatever test comes next.
  onTestFinished(() => {
    vi.restoreAllMocks()
    inFlightProcess.clear()
  })
  expect((await send('POST', START_OVER)).status).toBe(503)
  expect(getTranscript(index, 'verse')).not.toBeNull()
})

test('whether this is a tester’s Mac is told to GET alone', async () => {
  const { ask } = await startTestServer({ recordings: [] })
  // The same path is asked both ways. HEAD gets a 404 although the route is listed for GET,
  // because its handler looks at the method itself.
  const replies = await Promise.all(['GET', 'HEAD'].map((method) => ask('/api/profile/tester', { method })))
  expect(replies.map(({ status }) => status)).toEqual([200, 404])
})

test('a library of a newer version can be begun anew', async () => {
  const index = openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)
  // Far above the version this program writes, so the server takes the library for one of a newer
  // program.
  setUserVersion(index, 99)
  index.close()
  const { send, startup } = await startTestServer({ recordings: [] })
  expect(startup.kind).toBe('newer-profile')
  await send('POST', START_OVER)
  // The verdict is worked out again after the emptying, so the server needs no restart to get from
  // newer-profile to ok.
  expect((await send('GET', '/api/startup')).body).toMatchObject({ kind: 'ok', firstUseComplete: false })
  expect((await send('GET', '/api/groups')).status).toBe(200)
})

test.each([
  [
    'can’t be updated',
    () => {
      const index = createOldIndex(WORKBENCH_INDEX_DB_PATH, 20)
      // A view takes the place of a table that the updates expect, so they fail midway on a file
      // that can otherwise be read.
      index.exec('DROP TABLE title_suggestions; CREATE VIEW title_suggestions AS SELECT 1 AS title')
      // A mark to know the old file by, once it has been set aside under another name.
      index.exec("INSERT INTO import_errors (occurred_at, context, message) VALUES ('', '', 'My words')")
      index.close()
    },
  ],
  [
    'is damaged',
    () => {
      mkdirSync(dirname(WORKBENCH_INDEX_DB_PATH), { recursive: true })
      writeFileSync(WORKBENCH_INDEX_DB_PATH, 'My words')
    },
  ],
])('a library that %s can be begun anew, and the old one is kept', async (_, make) => {
  // Before the server starts, because the verdict asked for below is reached at its start.
  make()
  const { send, startup } = await startTestServer({ recordings: [] })
  expect(startup.kind).toBe('migration-failed')
  expect((await send('POST', START_OVER)).body).toMatchObject({ ok: true, startup: { kind: 'ok' } })
  expect((await send('GET', '/api/startup')).body).toMatchObject({ kind: 'ok', firstUseComplete: false })
  expect((await send('GET', '/api/groups')).status).toBe(200)
  const folder = dirname(WORKBENCH_INDEX_DB_PATH)
  const kept = readdirSync(folder).filter((name) => name.includes('.set-aside-'))
  // Checks two things at once: exactly one file was set aside, and it holds the old words. The
  // file is searched as bytes, since a database isn't text.
  expect(kept.map((name) => readFileSync(join(folder, name)).includes('My words'))).toEqual([true])
})

test('the share of the library that waits is begun after a Start over that was refused, but not after one', async () => {
  // Only setTimeout is faked, so the waits for the share can be skipped while requests and other
  // timers run as usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const resume = vi.fn()
  const { send } = await startTestServer({
    recordings: [],
    restorePauseTimeoutMs: 0,
    pauseBackgroundWork: () => ({ whenIdle: Promise.resolve(), resume }),
  })
  const finishSetup = () => send('POST', '/api/first-use/complete', { libraryPercent: 25 })
  const ended = { cancelled: true } as AnalyzeRunSummary

  const first = beginAnalyzeRun({ percent: 100, force: false, kind: 'first-use' })
  // Setup ends while its own run is still going, so the 25 percent of the library have to wait for
  // that run.
  await finishSetup()
  // The run doesn't end within the timeout of 0, which makes this the refused Start over.
  expect(await send('POST', START_OVER)).toEqual({
    status: 503,
    body: { error: 'Pellucrane is finishing the take in hand. Try Start over again in a moment.' },
  })
  expect(resume).toHaveBeenCalledOnce()
  expect((await send('GET', '/api/startup')).body).toMatchObject({ firstUseComplete: true })
  first.finishOk(ended)
  vi.advanceTimersByTime(5000)
  // The refusal let the waiting share go on. With the first run over, it begins within five
  // seconds.
  expect(analyzeRunSnapshot()).toMatchObject({ kind: 'library', percent: 25 })
  // The share's run has to be over before the next one is begun by hand.
  await expect.poll(() => analyzeRunSnapshot()?.active).toBe(false)

  const second = beginAnalyzeRun({ percent: 100, force: false, kind: 'first-use' })
  await finishSetup()
  // Ended before Start over asks, so this time nothing is in its way and the library is emptied
  // while a share still waits.
  second.finishOk(ended)
  expect((await send('POST', START_OVER)).status).toBe(200)
  // Another setup may be over before the old one's share would have been looked for again.
  await send('POST', '/api/first-use/complete')
  vi.advanceTimersByTime(60_000)
  // A minute on, the latest run is still the one begun by hand, so the waiting share was dropped
  // and not merely put off.
  expect(analyzeRunSnapshot()?.runId).toBe(second.runId)
  // Still the one call from the refusal.
  expect(resume).toHaveBeenCalledOnce()
})
