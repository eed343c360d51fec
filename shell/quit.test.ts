import { once } from 'node:events'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startApiServer } from '../src/api/server.ts'
import { makeTempFolder, removeFolder } from '../src/filesystem/tempFolder.ts'
import { shareTempDir } from '../src/share/shareTempDir.ts'
import { setLocalTitleBackend } from '../src/title/askTitleModel.ts'
import { slowChange } from '../test/slowChange.ts'
import { createDesktopApp } from './desktopApp.ts'
import { quitInOrder } from './quit.ts'
import { createFakeHost } from './testing/fakeHost.ts'
import { createWindow } from './window.ts'

/** The app with a window, and a title model that's unloaded in the given way. */
async function openApp(unload = async () => {}) {
  const folder = makeTempFolder('pellucrane-test-')
  vi.stubEnv('PELLUCRANE_SHARE_TMP_DIR', join(folder, 'share'))
  const answer = async () => {
    throw new Error('Nobody asks')
  }
  setLocalTitleBackend({ title: answer, ask: answer, unload })
  onTestFinished(() => {
    vi.unstubAllEnvs()
    setLocalTitleBackend(null)
    removeFolder(folder)
  })
  const { host, windows, exits } = createFakeHost(folder, { isPackaged: true })
  const app = createDesktopApp(host)
  quitInOrder(app)
  const { events, route } = slowChange()
  const server = await startApiServer(0, { routes: [route] })
  app.server = server
  await createWindow(app)
  return {
    app,
    host,
    window: windows[0],
    exits,
    events,
    put: () => fetch(`http://127.0.0.1:${server.port}/api/change`, { method: 'PUT' }),
  }
}

test('the page goes first, then the server, and last the app', async () => {
  const { app, host, window, exits, events, put } = await openApp()
  mkdirSync(shareTempDir())
  writeFileSync(join(shareTempDir(), 'take.m4a'), '')
  const arrived = once(events, 'arrived')
  const reply = put()
  await arrived
  window?.onClosed(() => events.emit('answer'))
  host.requestQuit()
  expect(await (await reply).text()).toBe('kept')
  await expect.poll(() => exits).toEqual([0])
  await expect(put()).rejects.toThrow()
  expect([app.server, app.window, existsSync(shareTempDir())]).toEqual([null, null, false])
})

test('a second request does not wait for the title model, but for the page', async () => {
  const { host, window, exits } = await openApp(() => new Promise(() => {}))
  host.requestQuit()
  host.requestQuit()
  expect(exits).toEqual([])
  await expect.poll(() => exits).toEqual([0])
  expect(window?.isGone).toBe(true)

  const later = await openApp(() => new Promise(() => {}))
  later.host.requestQuit()
  await expect.poll(() => later.app.server).toBeNull()
  later.host.requestQuit()
  expect(later.exits).toEqual(['let through'])
})

test('a page that still waits for the server is left once it has its answer', async () => {
  const { host, window, exits } = await openApp()
  if (!window) throw new Error('No window was opened')
  window.answer = false
  host.requestQuit()
  await expect.poll(() => window.scripts.length).toBeGreaterThan(2)
  expect(window.isGone).toBe(false)
  window.answer = true
  await expect.poll(() => exits).toEqual([0])
  expect(window.isGone).toBe(true)
})

test('neither a page that stays nor a model that hangs keeps the app for long', async () => {
  const { host, window, exits } = await openApp(() => new Promise(() => {}))
  if (window) window.staysOpen = true
  const quitAt = performance.now()
  host.requestQuit()
  while (exits.length === 0) await setTimeout(10)
  const seconds = (performance.now() - quitAt) / 1000
  expect(exits).toEqual([0])
  expect(seconds).toBeGreaterThan(4.9)
})
