/*
 * Starts a server process on a temporary home, opens a page on it and waits until the first row of
 * the library shows. The helpers it returns all work on that same home, so a test can act through
 * the page, the API, the files or the index and see the effect in the others. The server can be
 * killed and started again during a test.
 */
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, inject, onTestFinished } from 'vitest'
import { openWorkbenchIndex } from '../../src/database/open.ts'
import { makeTempFolder, removeFolder } from '../../src/filesystem/tempFolder.ts'
import { finishSetup } from '../pastSetup.ts'
import { startServerProcess } from '../serverProcess.ts'
import { openPage, SERVER_PORT } from './openPage.ts'

/** The whole app with a home of its own, as a user finds it who has just been through setup. */
export async function openApp(nodeOptions: readonly string[] = [], store = inject('store')) {
  const home = makeTempFolder('pellucrane-app-home-')
  finishSetup(home)
  // The port and home stay the same, so an open page finds the new server at its old address.
  const start = () => startServerProcess({ home, store, port: SERVER_PORT, nodeOptions })
  let server = await start()
  onTestFinished(async () => {
    // Kills whichever server was started last, and does so before its home is removed.
    await server.kill()
    removeFolder(home)
  })
  const page = await openPage(server.origin, { isSetUp: true })
  await rows(page).first().waitFor()
  return {
    page,
    takes: join(home, 'takes'),
    settingsFile: join(home, 'settings.json'),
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
