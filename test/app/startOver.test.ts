/*
 * Gives a recording a title, starts over, and checks that the title is gone and setup is back. The
 * titles are read through the API from inside the page, as raw text, so the words are looked for
 * in the whole answer. A server restart and a reload then show that the reset was stored and not
 * just shown.
 */
import { expect, test } from 'vitest'
import { openApp, rows } from './openApp.ts'

test('Start over asks for a word, forgets the titles and leads back to setup, also after a restart', async () => {
  const { page, killServer, startServer } = await openApp()
  const recordings = () => page.evaluate(async () => (await fetch('/api/recordings')).text())
  await rows(page).first().click()
  await page.keyboard.press('Enter')
  await page.getByRole('textbox', { name: 'Edit title' }).fill('Low tide')
  await page.keyboard.press('Enter')
  await expect.poll(recordings).toContain('Low tide')

  // Setup would begin to fetch the models.
  await page.route('**/api/models/**', (route) => route.abort())
  await page.keyboard.press('Meta+Shift+S')
  await page.getByRole('textbox', { name: 'Type reset to confirm' }).fill('reset')
  await page.keyboard.press('Enter')
  const welcome = page.getByRole('heading', { name: 'Welcome' })
  await welcome.waitFor()
  expect(await recordings()).not.toContain('Low tide')

  await killServer()
  await startServer()
  await page.reload()
  await welcome.waitFor()
  // The welcome alone might be a leftover view, so one step further shows that setup really runs
  // again.
  await page.getByRole('button', { name: 'Next' }).click()
  await page.getByRole('heading', { name: 'Transcription Models', exact: true }).waitFor()
})
