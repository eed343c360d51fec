/*
 * Exercises createWindow against a fake host and a real test API server. What the fake records,
 * namely page loads, scripts sent to the page, edits, menus and links opened outside, stands in
 * for a native window. Three of the tests go through one helper, which starts the server first
 * because createWindow throws without it. The last test builds the same parts by hand, since it
 * has to replace the window's load before createWindow calls it.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { logger } from '../src/diagnostics/logger.ts'
import { markFirstUseComplete, markFirstUsePending } from '../src/profile/firstUse.ts'
import { pretendPlatform } from '../src/runtime/hostPlatform.ts'
import { startTestServer } from '../test/apiServer.ts'
import { createDesktopApp } from './desktopApp.ts'
import type { MenuBar } from './host/shellHost.ts'
import { createFakeHost } from './testing/fakeHost.ts'
import { createWindow } from './window.ts'

async function openWindow() {
  pretendPlatform('darwin')
  // The pretended platform is shared by the module, so it is put back even when a test fails.
  onTestFinished(() => pretendPlatform())
  const { host, windows, opened, menus } = createFakeHost('/nowhere', { isPackaged: true })
  const app = createDesktopApp(host)
  app.server = await startTestServer({ recordings: [] })
  await createWindow(app)
  const [window] = windows
  if (!window) throw new Error('No window was opened')
  return { app, window, opened, menus, origin: `http://127.0.0.1:${app.server.port}` }
}

const says = (event: string) => `window.dispatchEvent(new Event('pellucrane:${event}'))`

test('the window shows the app’s own pages, and sends all others outside', async () => {
  const { app, window, opened, origin } = await openWindow()
  expect(window.loads).toEqual([`${origin}/`])
  // Asking is not free of effects: for a link that belongs outside, mayNavigate also hands it to
  // the host, which the next check reads.
  expect([`${origin}/x`, 'https://pellucrane.example/'].map(window.options.mayNavigate)).toEqual([
    true,
    false,
  ])
  expect(opened).toEqual(['https://pellucrane.example/'])
  window.close()
  expect(app.window).toBeNull()
})

test('keys that only the Mac’s menus know work without them', async () => {
  const { window } = await openWindow()
  // Outside a field the page has a use of its own for them.
  for (const keys of ['a', 'z', 'c']) expect(window.press(keys)).toBe(true)
  // Three presses give two scripts but one edit: copy goes ahead while the page has not said yes.
  await expect.poll(() => window.scripts.length).toBe(2)
  expect(window.edits).toEqual(['copy'])
  window.answer = true
  for (const keys of ['x', '⇧⌥v', '⇧z', '⇧a', '⌥c']) window.press(keys)
  // Five presses add three edits: ⇧a and ⌥c match no editing command, so an extra modifier must
  // not be ignored.
  await expect.poll(() => window.edits).toEqual(['copy', 'cut', 'pasteAndMatchStyle', 'redo'])

  window.scripts.length = 0
  expect([window.press('h'), window.press('⇧s')]).toEqual([false, false])
  expect([window.press('⇧h'), window.press('s')]).toEqual([true, true])
  expect(window.scripts).toEqual([says('toggle-help'), says('start-over')])
})

test('the menu bar follows setup, and its items speak to the page', async () => {
  const { app, window, menus, origin } = await openWindow()
  const labels = ({ items }: MenuBar) => items.map((item) => (item.kind === 'separator' ? '' : item.label))
  markFirstUseComplete()
  await window.load(origin)
  // A second load in the same state adds no menu bar: four loads, counting the one in
  // createWindow, give three menus.
  await window.load(origin)
  markFirstUsePending()
  await window.load(origin)
  expect(menus.map(labels)).toEqual([
    ['Quit Pellucrane'],
    ['About', 'New Recording', 'Tuner', 'Settings', 'Contact Support…', '', 'Exit'],
    ['Quit Pellucrane'],
  ])
  const about = menus[1]?.items[0]
  const choose = () => about?.kind === 'action' && about.choose()
  choose()
  window.close()
  // The item outlives its window. Chosen after the close, it must neither throw nor reach the
  // page, so one script remains.
  choose()
  expect(app.window).toBeNull()
  expect(window.scripts).toEqual([says('about')])
})

test('a page that does not load leaves the window to its user', async () => {
  const logged = vi.spyOn(logger, 'error')
  const { host, windows } = createFakeHost('/nowhere', { isPackaged: true })
  const app = createDesktopApp(host)
  // This refusal comes before a window is opened, which is why just one window is counted at the
  // end.
  await expect(createWindow(app)).rejects.toThrow('API server not started')
  app.server = await startTestServer({ recordings: [] })
  const { openWindow } = host
  host.openWindow = (options) => {
    const window = openWindow(options)
    // Closing before failing makes isGone true by the time the retry loop looks, so it stops after
    // attempt 1 and createWindow still resolves.
    window.load = async () => {
      window.close()
      throw new Error('ERR_FAILED')
    }
    return window
  }
  await createWindow(app)
  expect(windows).toHaveLength(1)
  expect(logged.mock.calls).toEqual([['shell.renderer_load_failed', { attempt: 1, message: 'ERR_FAILED' }]])
})
