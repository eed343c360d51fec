import { expect, onTestFinished, test, vi } from 'vitest'
import { pretendPlatform } from '../src/runtime/hostPlatform.ts'
import { createDesktopApp } from './desktopApp.ts'
import { createHostHooks } from './hostHooks.ts'
import { createFakeHost, FakeWindow } from './testing/fakeHost.ts'
import { createAppUpdater } from './updater.ts'

test('what belongs to a window is shown on the one that is there now', async () => {
  const showShareSheet = vi.fn()
  const pickFolder = vi.fn(async () => '/music')
  const { host } = createFakeHost('/nowhere', { showShareSheet, pickFolder })
  const app = createDesktopApp(host)
  const hooks = createHostHooks(app, createAppUpdater(host))
  await expect(hooks.shareHandler('/take.m4a')).rejects.toThrow('Native share is only available on macOS')
  pretendPlatform('darwin')
  onTestFinished(() => pretendPlatform())
  await expect(hooks.shareHandler('/take.m4a')).rejects.toThrow('No window available to present')
  const question = { title: 'Choose a folder' }
  expect(await hooks.pickFolder(question)).toBe('/music')

  const window = new FakeWindow({} as never)
  app.window = window
  await hooks.shareHandler('/take.m4a')
  await hooks.pickFolder(question)
  window.close()
  await expect(hooks.shareHandler(null, 'a link')).rejects.toThrow('No window available to present')
  expect(showShareSheet.mock.calls).toEqual([[window, { filePath: '/take.m4a', text: null }]])
  expect(pickFolder.mock.calls).toEqual([
    [null, question],
    [window, question],
  ])
})
