import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, inject, onTestFinished, test } from 'vitest'
import { makeTempFolder, removeFolder } from '../../src/filesystem/tempFolder.ts'
import { TITLE } from '../memoLibrary.ts'
import type { Answer } from '../mirror.ts'
import { startModelServer } from '../modelServer.ts'
import { startServerProcess } from '../serverProcess.ts'
import { useStandIns } from '../standIns.ts'
import { rows } from './openApp.ts'
import { openPage, SERVER_PORT } from './openPage.ts'

/** The connection breaks in the middle of the file. */
const breakOff: Answer = (response, file) => {
  response.writeHead(200, { 'content-length': file.length })
  response.write(file.subarray(0, file.length / 2), () => response.destroy())
}

/** A Mac on which nobody has used the app yet. */
async function openNewMac(store: string, ...answers: Answer[]) {
  const home = makeTempFolder('pellucrane-new-mac-')
  // biome-ignore lint/correctness/useHookAtTopLevel: it is none
  const mac = useStandIns()
  const models = await startModelServer(...answers)
  const start = () => startServerProcess({ home, store, port: SERVER_PORT, nodeOptions: models.nodeOptions })
  let server = await start()
  onTestFinished(async () => {
    await server.kill()
    removeFolder(home)
  })
  return {
    mac,
    models,
    page: await openPage(server.origin),
    readHome: (file: string) => JSON.parse(readFileSync(join(home, file), 'utf8')),
    restartServer: async () => {
      await server.kill()
      server = await start()
    },
  }
}

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const next = (page: Page) => press(page, 'Next')
const says = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor()

test('setup leads past everything that goes wrong at first, to a library with its first titles', async () => {
  const store = join(makeTempFolder('pellucrane-memos-'), 'Recordings')
  // A folder in its place refuses to be opened by anyone.
  mkdirSync(join(store, 'CloudRecordings.db'), { recursive: true })
  const { mac, models, page, readHome } = await openNewMac(store, breakOff, breakOff)

  await next(page)
  const resume = page.getByRole('button', { name: 'Resume' })
  await expect.poll(() => resume.count()).toBe(2)
  expect(await page.getByRole('button', { name: 'Next' }).isDisabled()).toBe(true)
  await resume.first().click()
  await resume.click()
  await expect.poll(() => page.getByText('Ready', { exact: true }).count()).toBe(2)
  expect(models.ranges().slice(2)).toEqual([
    expect.stringMatching(/^bytes=/),
    expect.stringMatching(/^bytes=/),
  ])
  await next(page)

  await says(page, 'One more step')
  expect(await page.getByRole('button', { name: 'Next' }).isDisabled()).toBe(true)
  rmSync(store, { recursive: true })
  symlinkSync(inject('store'), store)
  await says(page, 'Pellucrane found 5,000 memos')
  await next(page)

  mac.refuse('osascript', 'Not authorized to send Apple events to Notes. (-1743)')
  await press(page, 'Import lyrics')
  await says(page, 'macOS kept Notes closed')
  mac.allow('osascript')
  await says(page, 'now connected to Apple Notes')
  await next(page)

  await page.getByRole('textbox', { name: 'Email' }).fill('ada@example.org')
  await page.getByRole('checkbox').check()
  await next(page)

  await says(page, 'All finished')
  await page.getByRole('cell', { name: TITLE }).first().waitFor()
  expect(readHome('profile.json')).toMatchObject({ firstUseComplete: false, firstUsePending: true })
  await press(page, 'Open my library')
  await rows(page).filter({ hasText: TITLE }).first().waitFor()
  expect(readHome('profile.json')).toMatchObject({ firstUseComplete: true, firstUsePending: false })
  expect(existsSync(store)).toBe(true)
})
