import { expect, test } from 'vitest'
import { writeLibraryHorizon } from '../../src/processing/libraryHorizon.ts'
import { markFirstUseComplete } from '../../src/profile/firstUse.ts'
import { HEARD, makeMemoLibrary, TITLE } from '../memoLibrary.ts'
import { recordMemo } from '../recordMemo.ts'
import { rows } from './openApp.ts'
import { startDesktopApp } from './startDesktopApp.ts'

test('a new memo appears with its words and its name, is renamed, and all is there after a restart', async () => {
  await makeMemoLibrary(['first', 'second'], new Date('2026-03-20T20:00:00Z'))
  markFirstUseComplete()
  writeLibraryHorizon(new Date('2026-03-20T20:00:01Z'))
  const { page, quit } = await startDesktopApp()
  await expect.poll(() => rows(page).count()).toBe(2)
  recordMemo('third')
  const row = rows(page).filter({ hasText: TITLE })
  await row.click()
  await page.getByText(HEARD).first().waitFor()
  await page.keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'Edit title' }).waitFor()
  await page.keyboard.type('Low tide')
  await page.keyboard.press('Enter')
  const address = page.url()
  expect(await quit()).toBe(0)

  const again = await startDesktopApp()
  await rows(again.page).filter({ hasText: 'Low tide' }).click()
  await again.page.getByText(HEARD).first().waitFor()
  expect(again.page.url()).toBe(address)
  expect(await again.quit()).toBe(0)
})
