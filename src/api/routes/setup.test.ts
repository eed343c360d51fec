/*
 * Follows the setup of a profile through its HTTP paths: which events are accepted and logged,
 * which funnel steps they mark, and when setup counts as finished. The tests send what a window
 * would send, then read the profile stamp, the library horizon and the telemetry state directly.
 * Two of them change that state behind the server's back, to stand for a second window or a
 * profile that already looks complete.
 */
import { mkdirSync, symlinkSync } from 'node:fs'
import { dirname } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startTestServer } from '../../../test/apiServer.ts'
import { makeMemoLibrary } from '../../../test/memoLibrary.ts'
import { logger } from '../../diagnostics/logger.ts'
import { readLibraryHorizon, writeLibraryHorizon } from '../../processing/libraryHorizon.ts'
import { markFirstUseComplete } from '../../profile/firstUse.ts'
import { readProfileStamp } from '../../profile/stamp.ts'
import { writeSettings } from '../../settings/settings.ts'
import { readTelemetryState } from '../../telemetry/counters.ts'
import { readFunnelState } from '../../telemetry/funnelState.ts'
import { SYNCED_STORE_RECORDINGS_DIR } from '../../voice-memos/syncedStore.ts'
import { analyzeRunSnapshot } from '../analyzeRunRegistry.ts'

const ok = { ok: true }
const refused = (error: string) => ({ error })
const FIRST_USE = '/api/first-use/log'
const SHOW = '/api/show/log'

test.each([
  [
    FIRST_USE,
    { event: 'first_use.step', step: 'notes', index: 4, email: 'a@b.c' },
    200,
    ok,
    { step: 'notes', index: 4 },
  ],
  [FIRST_USE, { event: 'first_use.open_library', step: 'a b', index: 100 }, 200, ok, {}],
  [FIRST_USE, { event: 'first_use.step', step: 's'.repeat(33) }, 400, refused('A step is required'), null],
  [FIRST_USE, { event: 'first_use.complete' }, 400, refused('Unknown first-use event'), null],
  [
    SHOW,
    { event: 'show.title_left', newTitle: 'é'.repeat(500), at: 5, heldMs: 1234.6 },
    200,
    ok,
    { newTitle: 'é'.repeat(200), heldMs: 1235 },
  ],
  [SHOW, { event: 'show.ok_clicked' }, 403, refused('Show test mode is off'), null],
  [SHOW, ['show.title_left'], 400, refused('Unknown show event'), null],
  ['/api/funnel', { step: 'play.first' }, 200, ok, null],
  ['/api/funnel', { errorStep: 'models', code: 'Disk full' }, 200, ok, null],
  [
    '/api/funnel',
    { step: 'share.first', errorStep: 'help', code: 'x' },
    400,
    refused('Unknown funnel step'),
    null,
  ],
])('%s with %j: %i', async (path, sent, status, body, fields) => {
  const { send } = await startTestServer({ recordings: [] })
  const log = vi.spyOn(logger, 'info')
  onTestFinished(() => log.mockRestore())
  expect(await send('POST', path, sent)).toEqual({ status, body })
  // Other lines may be logged during the request, so only those named like the sent event are
  // compared. The funnel rows send no event and so expect an empty list.
  const logged = log.mock.calls.filter(([event]) => 'event' in sent && event === sent.event)
  expect(logged).toEqual(fields ? [[expect.any(String), fields]] : [])
})

test('whoever goes on while macOS hides Voice Memos has not given access', async () => {
  mkdirSync(dirname(SYNCED_STORE_RECORDINGS_DIR), { recursive: true })
  // A link that points to itself can't be followed, so reading the folder fails much as it does
  // when macOS denies access.
  symlinkSync(SYNCED_STORE_RECORDINGS_DIR, SYNCED_STORE_RECORDINGS_DIR)
  const { send } = await startTestServer({ recordings: [] })
  await send('POST', FIRST_USE, { event: 'first_use.step', step: 'notes', index: 4 })
  const { steps } = readFunnelState()
  // Looks for both names, so the test also fails if access is marked as granted besides being
  // skipped.
  expect(['fda.granted', 'fda.skipped'].filter((step) => step in steps)).toEqual(['fda.skipped'])
})

test('a profile stays in setup until its last step, however complete it looks', async () => {
  await makeMemoLibrary(['a'])
  const first = await startTestServer()
  // The first step marks the profile as still in setup, and that mark has to outweigh the name
  // written further down.
  await first.send('POST', FIRST_USE, { event: 'first_use.step', step: 'welcome', index: 1 })
  await first.send('POST', FIRST_USE, { event: 'first_use.step', step: 'notes', index: 4 })
  expect(Object.keys(readFunnelState().steps)).toEqual(
    expect.arrayContaining(['setup.notes.shown', 'fda.granted']),
  )
  writeSettings({ profile: { firstName: 'Ann', lastName: '', email: '', phone: '', links: [] } })

  const begun: unknown[] = []
  // A second server stands for the next start of the app, which must judge the profile by its
  // stamp.
  const next = await startTestServer({
    // Takes its readings at the moment the hook is called, to prove that the stamp and the horizon
    // are written before background work begins.
    onFirstUseComplete: () => begun.push(readProfileStamp()?.firstUseComplete, readLibraryHorizon()),
  })
  const isComplete = async () => (await next.send('GET', '/api/startup')).body
  expect(await isComplete()).toMatchObject({ firstUseComplete: false })
  const runsBefore = analyzeRunSnapshot()?.runId
  expect(await next.send('POST', '/api/first-use/complete', { libraryPercent: 30 })).toEqual({
    status: 200,
    body: { ok: true, firstUseComplete: true },
  })
  expect(begun).toEqual([true, expect.any(Number)])
  expect(await isComplete()).toMatchObject({ firstUseComplete: true })
  expect(readTelemetryState().analyticsChoiceMade).toBe(true)
  // Compares run ids from before and after, so the request must not have begun a new analysis run.
  expect(analyzeRunSnapshot()?.runId).toBe(runsBefore)
})

test('new memos are those since setup ended, also when another window ends it later', async () => {
  const { send } = await startTestServer({ recordings: [] })
  const finishSetup = () => send('POST', '/api/first-use/complete')
  // An old horizon and a finished stamp imitate another window that ended setup first. The late
  // request must then leave the horizon at 0.
  writeLibraryHorizon(new Date(0))
  markFirstUseComplete()
  await finishSetup()
  expect(readLibraryHorizon()).toBe(0)

  // What a developer's reset begins is a setup of its own, though the server knows nothing of it.
  await send('POST', '/api/dev/reset-first-use', { keepModels: true })
  await finishSetup()
  // The reset made setup pending again, so this time finishing it moves the horizon from 0 to the
  // present.
  expect(readLibraryHorizon()).toBeGreaterThan(0)
})
