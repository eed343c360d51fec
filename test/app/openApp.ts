import { join } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright'
import { afterAll, beforeAll, expect, inject, onTestFinished } from 'vitest'
import { chromiumPath } from '../../shell/host/chromiumPath.ts'
import { openWorkbenchIndex } from '../../src/database/open.ts'
import { makeTempFolder, removeFolder } from '../../src/filesystem/tempFolder.ts'
import { startServerProcess } from '../serverProcess.ts'

/** Below those that systems lend to connections, so that a server that was stopped finds its own free again. */
const port = 20_000 + (process.pid % 10_000)

let browser: Browser
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: chromiumPath() })
})
afterAll(() => browser.close())

/** The whole app with a home of its own, as a user finds it who starts it for the first time. */
export async function openApp() {
  const home = makeTempFolder('pellucrane-app-home-')
  const start = () => startServerProcess({ home, store: inject('store'), port })
  let server = await start()
  const context = await browser.newContext({ viewport: { width: 1280, height: 840 } })
  const page = await context.newPage()
  const failures: Error[] = []
  page.on('pageerror', (error) => failures.push(error))
  onTestFinished(async () => {
    await context.close()
    await server.kill()
    removeFolder(home)
    expect(failures).toEqual([])
  })
  await page.goto(server.origin)
  await rows(page).first().waitFor()
  return {
    page,
    takes: join(home, 'takes'),
    /** Asks the server as another window would. */
    send: async (method: string, path: string, body: object) => {
      const reply = await fetch(`${server.origin}/api/${path}`, { method, body: JSON.stringify(body) })
      expect(reply.ok).toBe(true)
    },
    killServer: () => server.kill(),
    startServer: async () => {
      server = await start()
    },
    openIndex: () => {
      const index = openWorkbenchIndex(join(home, 'index', 'index.sqlite'))
      onTestFinished(() => void index.close())
      return index
    },
  }
}

export const rows = (page: Page) => page.getByRole('list', { name: 'Voice memos' }).locator('[data-id]')
