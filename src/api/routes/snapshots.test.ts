/*
 * Runs the snapshot routes against a test server with a real index and real files. Most tests
 * start from saveTuesday, which leaves "Tuesday" in the snapshot and "Friday" in the library, so
 * that one look at the title tells whether a restore took place. The rest is about timing: event
 * emitters and a held ffmpeg keep work open at a chosen point, and the tests then check what a
 * restore waits for, what it refuses and what it holds back meanwhile.
 */
import { EventEmitter, once } from 'node:events'
import { existsSync, mkdirSync, readdirSync, rmdirSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { recordingOf, startTestServer } from '../../../test/apiServer.ts'
import { makeHeldCommand, useStandIns } from '../../../test/standIns.ts'
import { getTitleSuggestion, updateUserTitle } from '../../database/titleSuggestions.ts'
import { withIndex } from '../../database/withIndex.ts'
import { writeJsonFile } from '../../filesystem/jsonFile.ts'
import {
  WORKBENCH_HOME,
  WORKBENCH_INDEX_DB_PATH,
  WORKBENCH_RESTORE_DIR,
  WORKBENCH_TAKES_DIR,
} from '../../filesystem/paths.ts'
import { DEFAULT_SNAPSHOTS_DIR, listSnapshots } from '../../profile/snapshots.ts'
import { ffmpegBin } from '../../runtime/binaries.ts'
import { writeSettings } from '../../settings/settings.ts'
import type { AnalyzeRunSummary } from '../../shared/analyzeRun.ts'
import type { RecordingListResponse } from '../../shared/apiRecording.ts'
import type { RestoreResult, SnapshotSummary } from '../../shared/snapshots.ts'
import { summarizeContainerPass } from '../../sync/passRecord.ts'
import { requestContainerSync, setSyncRunner } from '../../sync/syncCoordinator.ts'
import { takeAudioFileName } from '../../takes/fileNames.ts'
import { LAUNCH_AGENT_LABEL } from '../../watch/launchAgent.ts'
import { analyzeRunSnapshot, beginAnalyzeRun } from '../analyzeRunRegistry.ts'
import { sendText } from '../replies.ts'
import type { Route } from '../route.ts'
import { ROUTES } from '../routeTable.ts'
import { inFlightProcess } from './processing.ts'

/**
 * Writes to the index directly, so no route and no hold of the server stands in its way.
 */
const call = (title: string) => withIndex((index) => updateUserTitle(index, 'memo', title))
/**
 * Undefined when the index has no title for the memo.
 */
const title = () => withIndex((index) => getTitleSuggestion(index, 'memo')?.suggestedTitle)

const busyWith = (work: string) => ({
  status: 409,
  body: { error: `Wait for ${work} to finish (or cancel it), then restore.`, code: 'busy' },
})

type TestServer = Awaited<ReturnType<typeof startTestServer>>

/**
 * The order matters: the title is changed once before the snapshot and once after it, so the two
 * states differ.
 */
async function saveTuesday({ send }: TestServer) {
  call('Tuesday')
  const { body } = await send('POST', '/api/snapshots')
  call('Friday')
  return (body as { snapshot: SnapshotSummary }).snapshot
}

/** A pass that begins goes on until this is called. */
function holdSyncPasses() {
  // One emit frees the passes that are waiting at that moment; a pass that begins later waits for
  // another.
  const events = new EventEmitter()
  // The runner is shared by the whole module, so it's taken out again even when the test fails.
  onTestFinished(() => setSyncRunner(null))
  setSyncRunner({
    run: async (trigger) => {
      await once(events, 'synced')
      return { pass: summarizeContainerPass(null, trigger, 1) }
    },
  })
  return () => events.emit('synced')
}

test('snapshots are listed, restored and deleted; what is none is told', async () => {
  const server = await startTestServer({ recordings: [recordingOf('memo')] })
  const { send } = server
  const saved = await saveTuesday(server)
  const restored = await send('POST', `/api/snapshots/${saved.id}/restore`)
  expect(restored).toMatchObject({
    status: 200,
    body: { restored: saved, before: { reason: 'before-restore' } },
  })
  expect(title()).toBe('Tuesday')
  const { before } = restored.body as RestoreResult
  // The restore saved the state it replaced, and that newer snapshot is listed first.
  expect((await send('GET', '/api/snapshots')).body).toEqual({
    folder: DEFAULT_SNAPSHOTS_DIR,
    defaultFolder: DEFAULT_SNAPSHOTS_DIR,
    snapshots: [before, saved],
  })

  const path = `/api/snapshots/${saved.id}`
  expect(await send('DELETE', path)).toEqual({ status: 200, body: { ok: true } })
  // The snapshot is gone by now, so deleting it again and restoring it must both answer 404 with
  // its id.
  for (const [method, gone] of [
    ['DELETE', path],
    ['POST', `${path}/restore`],
  ] as const) {
    expect(await send(method, gone)).toEqual({ status: 404, body: { error: `No snapshot ${saved.id}` } })
  }
  // The encoded slash reaches the handler as part of the id, "../takes", and is answered as an
  // unknown snapshot instead of being followed as a path.
  expect((await send('DELETE', '/api/snapshots/..%2Ftakes')).body).toEqual({ error: 'No snapshot ../takes' })

  // A schema version of 999 is beyond what the app knows, which is told apart from a missing
  // snapshot by its code.
  writeJsonFile(join(DEFAULT_SNAPSHOTS_DIR, 'new', 'manifest.json'), { format: 3, schemaVersion: 999 })
  expect(await send('POST', '/api/snapshots/new/restore')).toMatchObject({
    status: 409,
    body: { code: 'too_new' },
  })
  // The refused restore left the title of the earlier one.
  expect(title()).toBe('Tuesday')
})

test('a folder of the user’s that is away is told from one without snapshots', async () => {
  const { send } = await startTestServer({ recordings: [] })
  const folder = join(WORKBENCH_HOME, 'drive')
  mkdirSync(folder)
  await send('PUT', '/api/settings', { snapshotFolderPath: folder })
  const list = { folder, defaultFolder: DEFAULT_SNAPSHOTS_DIR, snapshots: [] }
  // While the folder exists but is empty, the answer has no isFolderMissing at all; toEqual would
  // show an extra true.
  expect((await send('GET', '/api/snapshots')).body).toEqual(list)
  rmdirSync(folder)
  expect((await send('GET', '/api/snapshots')).body).toEqual({ ...list, isFolderMissing: true })
  // The parent folder is still there, so saving makes the chosen folder anew and the snapshot
  // lands in it.
  const { body } = await send('POST', '/api/snapshots')
  expect(listSnapshots(folder)).toEqual([(body as { snapshot: SnapshotSummary }).snapshot])

  // Saved elsewhere, it would pass for one on the drive.
  const away = '/Volumes/drive that is away/snapshots'
  // Set without the settings route, as the folder can't exist on the machine that runs the test.
  writeSettings({ snapshotFolderPath: away })
  expect(await send('POST', '/api/snapshots')).toMatchObject({
    status: 500,
    body: { error: `The folder ${away} isn’t there.` },
  })
  // The failed save didn't fall back to the default folder.
  expect(listSnapshots(DEFAULT_SNAPSHOTS_DIR)).toEqual([])
})

test('what was renamed, sorted and deleted since is undone, what was recorded stays, and the snapshot that undoes that is whole', async () => {
  const { send, ask } = await startTestServer()
  const idOf = ({ body }: { body: unknown }) => (body as { id: string }).id
  const record = async (name: string, fromNote?: string) => {
    const id = idOf(await send('POST', '/api/new-recording', { sampleRate: 48_000, channels: 1, fromNote }))
    // 24,000 samples at 48,000 a second are half a second of sound.
    const samples = Float32Array.from({ length: 24_000 }, (_, at) => Math.sin(at / 40))
    await ask(`/api/takes/${id}/audio?offset=0`, { method: 'POST', body: samples })
    await send('POST', `/api/takes/${id}/finish`)
    await send('PUT', `/api/recordings/${id}/title`, { title: name })
    return id
  }
  // Reduces the library to title, tags and audio size, in a fixed order, so that two moments can
  // be compared whatever the list order was.
  const library = async () => {
    const { recordings } = (await send('GET', '/api/recordings')).body as RecordingListResponse
    const sounds = recordings.map(async ({ id }) => (await ask(`/api/recordings/${id}/audio`)).arrayBuffer())
    const sizes = (await Promise.all(sounds)).map(({ byteLength }) => byteLength)
    // A short error reply has a size as well; the lower bound keeps it from passing for sound.
    expect(Math.min(...sizes)).toBeGreaterThan(1000)
    // The sort compares the rows as text, so "Four" comes before "One", "Three" and "Two". The
    // comparison after the restore relies on that.
    return recordings.map(({ title, tags }, at) => [title, tags, sizes[at]]).sort()
  }
  const ids = [await record('One'), await record('Two'), await record('Three')]
  // Taken before the note is typed, since a track of words alone has no sound to measure.
  const tuesday = await library()
  const typed = idOf(await send('POST', '/api/new-note', { segments: [{ t: 0, text: 'Harbour' }] }))
  const { snapshot } = (await send('POST', '/api/snapshots')).body as { snapshot: SnapshotSummary }

  await send('PUT', `/api/recordings/${ids[0]}/title`, { title: 'Renamed' })
  await send('PUT', '/api/recordings/labels', { items: [{ id: ids[1], tags: ['demo'] }] })
  await send('POST', `/api/recordings/${ids[2]}/delete`)
  // It takes the typed track over, which is in the snapshot.
  await record('Four', typed)
  const friday = await library()
  // Kept apart because this recording is made after the snapshot and must outlive the restore.
  const four = friday.filter(([title]) => title === 'Four')

  const restore = async (id: string) =>
    (await send('POST', `/api/snapshots/${id}/restore`)).body as RestoreResult
  // The answer names the snapshot of Friday's state, which is what the second restore goes back
  // to.
  const { before } = await restore(snapshot.id)
  expect(await library()).toEqual([...four, ...tuesday])
  // Brings back the new title, the tag and the deletion in one go, which shows that the snapshot
  // taken before a restore is complete.
  await restore(before.id)
  expect(await library()).toEqual(friday)
})

test('a restore is refused beside work that would write into the profile, a take first', async () => {
  const server = await startTestServer({ recordings: [recordingOf('memo')] })
  const { send, ask } = server
  const { id } = await saveTuesday(server)
  const restore = () => send('POST', `/api/snapshots/${id}/restore`)

  // The work is piled up from the least to the most urgent: each new piece replaces the one named
  // in the refusal, although the earlier ones are still going on.
  const endPass = holdSyncPasses()
  const pass = requestContainerSync('manual')
  expect(await restore()).toEqual(busyWith('the sync pass'))
  inFlightProcess.add('memo')
  expect(await restore()).toEqual(busyWith('the take being processed'))
  const run = beginAnalyzeRun({ percent: 100, force: false })
  expect(await restore()).toEqual(busyWith('the Process Library run'))
  const format = { sampleRate: 48_000, channels: 1 }
  const take = (await send('POST', '/api/new-recording', format)).body as { id: string }
  expect(await restore()).toEqual(busyWith('the take being recorded'))

  // Until it's encoded, a take that has ended counts, too.
  await ask(`/api/takes/${take.id}/audio?offset=0`, { method: 'POST', body: new Uint8Array(48_000) })
  const ffmpeg = makeHeldCommand(WORKBENCH_HOME, 'ffmpeg', `exec '${ffmpegBin()}' "$@"`)
  vi.stubEnv('FFMPEG_PATH', ffmpeg.path)
  onTestFinished(() => void vi.unstubAllEnvs())
  // Not awaited, as the reply can't come before ffmpeg is released.
  const finished = send('POST', `/api/takes/${take.id}/finish`)
  await expect.poll(() => readdirSync(WORKBENCH_TAKES_DIR)).toContain(takeAudioFileName(take.id, '.wav'))
  expect(await restore()).toEqual(busyWith('the take being recorded'))
  ffmpeg.release()
  await finished
  // With the take done, the refusal falls back to the next piece of work in line.
  expect(await restore()).toEqual(busyWith('the Process Library run'))
  run.finishOk({ cancelled: true } as AnalyzeRunSummary)
  inFlightProcess.clear()
  endPass()
  await pass
  expect(title()).toBe('Friday')
  // Only Tuesday's snapshot exists, so none of the refused restores got as far as saving the state
  // before it.
  expect(listSnapshots()).toHaveLength(1)
  // The same request succeeds once nothing is in hand, so the refusals left no hold behind.
  expect((await restore()).status).toBe(200)
})

test('while a restore waits for what is under way, nothing else may begin', async () => {
  const events = new EventEmitter()
  const slow: Route = {
    method: 'PUT',
    path: '/api/slow',
    handle: async ({ response }) => {
      // Listening begins before the arrival is announced; the other way round, a quick "go" could
      // be missed and the request would hang.
      const go = once(events, 'go')
      events.emit('arrived')
      await go
      call('Saturday')
      sendText(response, 200, 'saved')
    },
  }
  // As a download, which the window follows until it has ended.
  const endless: Route = {
    method: 'POST',
    path: '/api/endless',
    leavesProfile: true,
    handle: async ({ response }) => {
      const end = once(events, 'end')
      events.emit('followed')
      await end
      sendText(response, 200, 'ended')
    },
  }
  const resume = vi.fn()
  const server = await startTestServer({
    recordings: [recordingOf('memo')],
    routes: [slow, endless, ...ROUTES],
    // Each restore calls this anew and so waits for an "idle" of its own.
    pauseBackgroundWork: () => ({ whenIdle: once(events, 'idle'), resume }),
  })
  const { send, ask } = server
  const { id } = await saveTuesday(server)
  // The listener has to be there before the request is sent, as an event that nobody hears is
  // lost.
  const followed = once(events, 'followed')
  const following = ask('/api/endless', { method: 'POST' })
  await followed
  const arrived = once(events, 'arrived')
  const saving = ask('/api/slow', { method: 'PUT' })
  await arrived
  const restoring = send('POST', `/api/snapshots/${id}/restore`)
  const refusal = { error: 'A snapshot is being restored. Try again in a moment.', code: 'busy' }
  const rename = () => send('PUT', '/api/recordings/memo/title', { title: 'Lost' })
  // Polled because the restore needs a moment to arrive. A rename that gets in before it does no
  // harm, since the slow request writes "Saturday" over it.
  await expect.poll(rename).toEqual({ status: 409, body: refusal })
  expect(await send('POST', `/api/snapshots/${id}/restore`)).toEqual({ status: 409, body: refusal })
  expect(await send('POST', '/api/new-recording', {})).toEqual({ status: 409, body: refusal })
  // Reading goes on during a restore; what changes the library is what gets refused.
  expect((await send('GET', '/api/snapshots')).status).toBe(200)
  // The background work is quiet now, but the slow change is still open, so the restore has one
  // more thing to wait for.
  events.emit('idle')
  events.emit('go')
  await saving
  const { before } = (await restoring).body as RestoreResult
  // "Saturday" was written while the restore waited, and the restore then replaced it.
  expect(title()).toBe('Tuesday')
  expect(resume).toHaveBeenCalledOnce()

  // What was saved meanwhile is in the snapshot that undoes it.
  const undone = send('POST', `/api/snapshots/${before.id}/restore`)
  await expect.poll(rename).toEqual({ status: 409, body: refusal })
  // The refusal seen above proves that the second restore has already asked for the pause, so its
  // listener for "idle" is in place.
  events.emit('idle')
  await undone
  expect(title()).toBe('Saturday')
  expect((await rename()).status).toBe(200)
  // The endless request outlived both restores, which shows that work marked leavesProfile isn't
  // waited for.
  events.emit('end')
  await following
})

test('the share of the library that a new user chose is begun only after a restore', async () => {
  // Only these two are faked, so that the five seconds can be skipped while the rest of the clock
  // runs on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const events = new EventEmitter()
  const server = await startTestServer({
    recordings: [],
    pauseBackgroundWork: () => {
      const whenIdle = once(events, 'idle')
      // Tells the test that the restore has reached the pause and is now waiting.
      events.emit('paused')
      return { whenIdle, resume: () => {} }
    },
  })
  const { id } = await saveTuesday(server)
  // An active first-use run makes the chosen share of the library wait for its turn.
  const first = beginAnalyzeRun({ percent: 100, force: false, kind: 'first-use' })
  await server.send('POST', '/api/first-use/complete', { libraryPercent: 25 })
  first.finishOk({ cancelled: true } as AnalyzeRunSummary)
  const paused = once(events, 'paused')
  // Fetch would take the clock's leap for a server that doesn't answer.
  const asked = request(`${server.origin}/api/snapshots/${id}/restore`, { method: 'POST' }).end()
  const restored = once(asked, 'response')
  await paused
  vi.advanceTimersByTime(5000)
  // Five seconds have passed during the restore, and the last run is still the first one.
  expect(analyzeRunSnapshot()?.runId).toBe(first.runId)
  events.emit('idle')
  expect(await restored).toMatchObject([{ statusCode: 200 }])
  // The same five seconds after the restore do start the library run, with the 25 percent that was
  // chosen.
  vi.advanceTimersByTime(5000)
  expect(analyzeRunSnapshot()).toMatchObject({ kind: 'library', percent: 25 })
  // Lets that run come to its end before the test server is taken down.
  await expect.poll(() => analyzeRunSnapshot()?.active).toBe(false)
})

test('a take in the watcher’s hand keeps a restore from beginning', async () => {
  const resume = vi.fn()
  const server = await startTestServer({
    recordings: [recordingOf('memo')],
    restorePauseTimeoutMs: 0,
    // This promise never settles, so with a limit of 0 ms the time-out wins.
    pauseBackgroundWork: () => ({ whenIdle: new Promise(() => {}), resume }),
  })
  const { id } = await saveTuesday(server)
  expect(await server.send('POST', `/api/snapshots/${id}/restore`)).toEqual({
    status: 409,
    body: {
      error: 'The watcher is still finishing a take. Nothing was changed; try the restore again in a minute.',
      code: 'busy',
    },
  })
  // The background work goes on after a refusal, too, and is told so just once.
  expect(resume).toHaveBeenCalledOnce()
  expect(title()).toBe('Friday')
  // The restore gave up before it laid out any files.
  expect(existsSync(WORKBENCH_RESTORE_DIR)).toBe(false)
})

test('a sync pass that hangs keeps a restore from beginning, but nobody from working on', async () => {
  const endPass = holdSyncPasses()
  let pass: Promise<unknown> | undefined
  const server = await startTestServer({
    recordings: [recordingOf('memo')],
    restorePauseTimeoutMs: 0,
    // Called after the first check for work in hand, so only the second check can find this pass.
    pauseBackgroundWork: () => {
      // One that begins after the restore has looked.
      pass = requestContainerSync('manual')
      return undefined
    },
  })
  const { id } = await saveTuesday(server)
  expect(await server.send('POST', `/api/snapshots/${id}/restore`)).toEqual(busyWith('the sync pass'))
  // The hold on changes is lifted with the refusal, even though the pass is still hanging.
  const renamed = await server.send('PUT', '/api/recordings/memo/title', { title: 'Saturday' })
  expect(renamed.status).toBe(200)
  endPass()
  await pass
})

test('a damaged library that kept the app shut opens again after a restore', async () => {
  const { id } = await saveTuesday(await startTestServer({ recordings: [] }))
  // Plain text in place of the database, which the next server start can't open.
  writeFileSync(WORKBENCH_INDEX_DB_PATH, 'no index')
  const { send, startup } = await startTestServer({ recordings: [] })
  expect(startup.kind).toBe('migration-failed')
  expect(await send('POST', `/api/snapshots/${id}/restore`)).toMatchObject({ status: 200 })
  // The restore judged the library anew, so the same server reports it as fine without a restart.
  expect((await send('GET', '/api/startup')).body).toMatchObject({ kind: 'ok' })
  expect((await send('GET', '/api/groups')).status).toBe(200)
  expect(title()).toBe('Tuesday')
})

test('nothing is restored under a watcher that runs on its own', async () => {
  const server = await startTestServer({ recordings: [recordingOf('memo')] })
  const { id } = await saveTuesday(server)
  const { state } = useStandIns()
  writeFileSync(join(state, `launchctl.agent.${LAUNCH_AGENT_LABEL}`), 'running\n')
  // The same request is sent twice; only the environment changes in between.
  const restore = () => server.send('POST', `/api/snapshots/${id}/restore`)
  vi.stubEnv('PELLUCRANE_HOME', '')
  onTestFinished(() => void vi.unstubAllEnvs())
  expect(await restore()).toMatchObject({ status: 409, body: { code: 'watcher_agent' } })
  expect(title()).toBe('Friday')
  // A home of its own is none that the agent works in.
  vi.unstubAllEnvs()
  expect((await restore()).status).toBe(200)
})
