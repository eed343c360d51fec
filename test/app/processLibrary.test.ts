/*
 * Starts a run over part of the library, pauses it and reloads the page, then resumes the run from
 * its chip and cancels it. The reload drops all that the page held in memory, so the paused run
 * has to be found again from outside it.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { openApp } from './openApp.ts'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const dialog = (page: Page) => page.getByRole('dialog', { name: 'Process Library' })

test('a run over a quarter of the library outlives its window, which takes it up again', async () => {
  const { page } = await openApp()
  const goToSettings = () => page.evaluate("dispatchEvent(new Event('pellucrane:settings'))")
  await goToSettings()
  await button(page, 'Process Library…').click()
  await dialog(page).getByText('25%').click()
  await button(page, 'Process Files').click()
  // A zero doesn't match, so the pause comes only once the count has begun.
  await dialog(page)
    .getByText(/Categorizing [1-9]/)
    .waitFor()
  await button(page, 'Pause').click()
  await dialog(page).getByText('Paused').waitFor()

  await page.reload()
  await page.locator('[data-id]').first().waitFor()
  await goToSettings()
  const chip = page.getByTitle('Show Process Library')
  await chip.getByText('Transcribe paused').waitFor()
  await chip.click()
  await button(page, 'Resume').click()
  await dialog(page)
    .getByText(/Categorizing [1-9]/)
    .waitFor()
  await button(page, 'Cancel run').click()
  // The run is cancelled while it still categorizes, so nothing has been titled or transcribed.
  await dialog(page)
    .getByText(/^Cancelled: \d+ categorized, 0 titled & transcribed/)
    .waitFor()
  await expect.poll(() => chip.count()).toBe(0)
})
