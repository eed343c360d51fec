import { type Browser, chromium } from 'playwright'
import { afterAll, beforeAll, expect, onTestFinished } from 'vitest'
import { chromiumPath } from '../../shell/host/chromiumPath.ts'
import { rememberSetup } from '../pastSetup.ts'

/** Below those that systems lend to connections, so that a server that was stopped finds its own free again. */
export const SERVER_PORT = 20_000 + (process.pid % 10_000)

let browser: Browser
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: chromiumPath() })
})
afterAll(() => browser.close())

interface PageOptions {
  /** The window remembers that its user has been through setup. */
  isSetUp?: boolean
}

/** A window of its own. Whatever fails in its page fails the test. */
export async function openPage(origin: string, { isSetUp = false }: PageOptions = {}) {
  const context = await browser.newContext({ viewport: { width: 1280, height: 840 } })
  context.setDefaultTimeout(60_000)
  if (isSetUp) await rememberSetup(context)
  const page = await context.newPage()
  const failures: Error[] = []
  page.on('pageerror', (error) => failures.push(error))
  onTestFinished(async () => {
    await context.close()
    expect(failures).toEqual([])
  })
  await page.goto(origin)
  return page
}
