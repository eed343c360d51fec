import { expect, test, vi } from 'vitest'
import { startTestServer } from '../../../test/apiServer.ts'
import { readPackageVersion } from '../../app/buildInfo.ts'
import { hostPlatform } from '../../runtime/hostPlatform.ts'
import { type UpdateStatus, unavailableUpdateStatus } from '../../shared/updateStatus.ts'

const VERSION = readPackageVersion()
/**
 * The reason is put after the spread, so it wins over one that the helper may have set.
 */
const NO_UPDATES = { ...unavailableUpdateStatus(VERSION), unavailableBecause: 'not-packaged' }

test.each<[string, string, number, object]>([
  ['GET', 'app', 200, { version: VERSION, platform: hostPlatform() }],
  ['GET', 'app/update', 200, NO_UPDATES],
  ['POST', 'app/update/check', 200, NO_UPDATES],
  ['POST', 'app/update/install', 409, { ...NO_UPDATES, error: 'No update is ready to install' }],
  ['POST', 'app/quit', 501, { error: 'Quitting is only available in the desktop app' }],
  ['POST', 'dialog/folder', 501, { error: 'Folder picking is only available in the desktop app' }],
  ['GET', 'microphone', 200, { status: 'unknown' }],
  ['POST', 'microphone/request', 200, { granted: false, status: 'unknown' }],
])('without a desktop app, %s %s says what there is', async (method, path, status, body) => {
  // No hooks are passed, so each row shows a fallback: questions still get 200, while quitting and
  // picking a folder get 501.
  const { send } = await startTestServer({ recordings: [] })
  expect(await send(method, `/api/${path}`)).toEqual({ status, body })
})

const READY: UpdateStatus = { ...unavailableUpdateStatus('1.0.0'), state: 'ready', availableVersion: '1.1.0' }

test('an update is installed once it is there, by an app that can', async () => {
  // Both hooks below share this variable: the check replaces it, and `getUpdateStatus` reads it
  // anew at each call. That's why the same install request is refused at first and accepted later.
  let status: UpdateStatus = { ...READY, state: 'idle' }
  const installed: string[] = []
  const hooks = {
    getUpdateStatus: () => status,
    checkForUpdate: async () => {
      status = READY
      return status
    },
  }
  const install = '/api/app/update/install'
  const { send } = await startTestServer({
    recordings: [],
    ...hooks,
    // Kept out of `hooks`, so that the second server can know of an update without being able to
    // install it.
    installUpdate: () => void installed.push('1.1.0'),
  })
  expect((await send('POST', install)).status).toBe(409)
  expect(await send('POST', '/api/app/update/check')).toEqual({ status: 200, body: READY })
  expect(await send('POST', install)).toEqual({ status: 200, body: { ...READY, ok: true } })
  expect(installed).toEqual(['1.1.0'])

  // The status is already 'ready' here, so the request gets past the 409 and fails on the missing
  // hook.
  const other = await startTestServer({ recordings: [], ...hooks })
  expect(await other.send('POST', install)).toEqual({
    status: 501,
    body: { ...READY, error: 'Update install is only available in the desktop app' },
  })
})

test('the page has its answer before the app quits', async () => {
  const quitApp = vi.fn()
  const { send } = await startTestServer({ recordings: [], quitApp })
  expect(await send('POST', '/api/app/quit')).toEqual({ status: 200, body: { ok: true } })
  // The hook is called from a timer once the answer is sent, so it may not have run yet when the
  // answer arrives.
  await expect.poll(() => quitApp.mock.calls.length).toBe(1)
})

test('the chooser gets a title in any case, and its failure is told', async () => {
  const asked: object[] = []
  const { ask, send } = await startTestServer({
    recordings: [],
    async pickFolder(question) {
      // Recorded before the throw, so the failing question is in the final list too.
      asked.push(question)
      if (question.title === 'Break') throw new Error('No window')
      return question.defaultPath ?? null
    },
  })
  const pick = (body: object) => send('POST', '/api/dialog/folder', body)
  // Trimming only decides whether a title is blank; the title itself goes on with its spaces.
  expect(await pick({ title: ' Songs ', defaultPath: '/songs' })).toEqual({
    status: 200,
    body: { path: '/songs', cancelled: false },
  })
  expect(await pick({ title: ' ', defaultPath: '' })).toEqual({
    status: 200,
    body: { path: null, cancelled: true },
  })
  // Broken JSON counts as no fields at all here, hence the second `plain` in the list below.
  expect((await ask('/api/dialog/folder', { method: 'POST', body: '{' })).status).toBe(200)
  expect(await pick({ title: 'Break' })).toEqual({ status: 500, body: { error: 'No window' } })
  const plain = { title: 'Choose a folder' }
  expect(asked).toEqual([{ title: ' Songs ', defaultPath: '/songs' }, plain, plain, { title: 'Break' }])
})
