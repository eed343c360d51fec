import { join } from 'node:path'
import type { BrowserContext, Page } from 'playwright'
import { markFirstUseComplete } from '../src/profile/firstUse.ts'

const REMEMBERED = "localStorage['pellucrane.onboarding.dismissed']"

/** The profile in this folder is one whose user has been through setup. */
export const finishSetup = (home: string) => markFirstUseComplete(join(home, 'profile.json'))

/** So are the windows that open here from now on. */
export const rememberSetup = (context: BrowserContext) => context.addInitScript(`${REMEMBERED} = '1'`)

/** The same for the window of a desktop app, which stands open before its page comes. */
export async function passSetup(page: Page) {
  await page.waitForURL(/^http/)
  if (await page.evaluate(REMEMBERED)) return
  await page.evaluate(`${REMEMBERED} = '1'`)
  await page.reload()
}
