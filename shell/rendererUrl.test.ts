import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createDesktopApp } from './desktopApp.ts'
import type { ShellHost } from './host/shellHost.ts'
import { resolveRendererUrl } from './rendererUrl.ts'
import { createFakeHost } from './testing/fakeHost.ts'

const ORIGIN = 'http://127.0.0.1:8787'

/** Serves a page, and that as the answer to whatever is asked of the app's server. */
async function serveDevelopmentPage(health: string) {
  const server = createServer(({ url }, response) => response.end(url === '/api/health' ? health : 'page'))
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  onTestFinished(() => void server.close())
  // On a busy machine its first answer may come later than a page is waited for.
  const patience = vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => new AbortController().signal)
  onTestFinished(() => patience.mockRestore())
  vi.stubEnv('PELLUCRANE_DEV_UI_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}/`)
  onTestFinished(() => void vi.unstubAllEnvs())
}

const urlFor = (facts: Partial<ShellHost> = {}) =>
  resolveRendererUrl(createDesktopApp(createFakeHost('/nowhere', facts).host), ORIGIN)

test('a checkout shows the page that is being worked on', async () => {
  await serveDevelopmentPage('{"ok":true}')
  expect(await urlFor()).toBe(process.env.PELLUCRANE_DEV_UI_URL)
  expect(await urlFor({ isPackaged: true })).toBe(`${ORIGIN}/`)
  vi.stubEnv('PELLUCRANE_FRESH_PROFILE', '1')
  expect(await urlFor()).toBe(`${ORIGIN}/`)
})

test.each(['', '<!doctype html>'])('but not one that reaches no server: %j', async (health) => {
  await serveDevelopmentPage(health)
  expect(await urlFor()).not.toBe(process.env.PELLUCRANE_DEV_UI_URL)
})
