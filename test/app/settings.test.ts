/*
 * Drives the settings window in a browser page and checks that choices outlast a reload and a
 * server restart. Clicks and key presses go in through the page, while the outcome is read from
 * the settings file on disk. The longer test gathers its expectations in one object as it goes,
 * then holds both the file and the reopened window against it.
 */
import { readFileSync } from 'node:fs'
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import type { StoredSettings } from '../../src/shared/settings.ts'
import { openApp, rows } from './openApp.ts'

async function openSettings(page: Page) {
  await page.getByRole('button', { name: 'Pellucrane menu' }).click()
  await page.getByRole('menuitem', { name: 'Settings' }).click()
  await page.getByRole('heading', { name: 'Profile' }).waitFor()
}

const pressSpace = async (box: Locator) => {
  await box.focus()
  await box.press('Space')
}

const TICKS = [
  ['General', 'Preserve incoming titles', 'preserveIncomingTitles'],
  ['General', 'Auto-play on click', 'autoPlayOnClick'],
  ['General', 'Ask before archiving', 'askBeforeArchiving'],
  ['Sync', 'Enable Apple Notes sync', 'appleNotesSyncEnabled'],
  ['Privacy', 'Share anonymous usage analytics', 'usageAnalyticsEnabled'],
  ['Privacy', 'Send problem reports', 'diagnosticsEnabled'],
] as const

test('the window is light for whoever chose that, also after a reload', async () => {
  const { page } = await openApp()
  const ground = () => page.evaluate<string>('getComputedStyle(document.body).backgroundColor')
  const dark = await ground()
  await page.getByRole('button', { name: 'Switch to light mode' }).click()
  await expect.poll(ground).not.toBe(dark)
  await page.reload()
  await page.getByRole('button', { name: 'Switch to dark mode' }).waitFor()
  expect(await ground()).not.toBe(dark)
})

test('each setting saves itself, by mouse and by keys, and is there after a restart', async () => {
  const { page, settingsFile, killServer, startServer } = await openApp()
  const stored = (): StoredSettings => JSON.parse(readFileSync(settingsFile, 'utf8'))
  await openSettings(page)

  const chosen: StoredSettings = {}
  for (const [tab, label, key] of TICKS) {
    await page.getByRole('tab', { name: tab }).click()
    const box = page.getByRole('checkbox', { name: label })
    // Three flips leave a box opposite to how it began: off goes on, off, on. The final check
    // after the restart therefore can't pass on starting values alone.
    for (const change of [(box: Locator) => box.click(), pressSpace, pressSpace]) {
      chosen[key] = !(await box.isChecked())
      await change(box)
      await expect.poll(stored).toMatchObject(chosen)
    }
  }
  await page.getByRole('tab', { name: 'General' }).click()
  await page.getByLabel('First name').fill('Ada')
  await page.getByRole('button', { name: 'Add a link' }).click()
  await page.keyboard.type('https://ada.example')
  const profile = { firstName: 'Ada', links: ['https://ada.example'] }
  await expect.poll(stored).toMatchObject({ profile })

  // The box is ticked while no server runs, so the page has to hold on to the change and deliver
  // it once the server is back. The reload comes after the file has it, or the pending change
  // could be lost with the page.
  await killServer()
  chosen.askBeforeArchiving = !chosen.askBeforeArchiving
  await page.getByRole('checkbox', { name: 'Ask before archiving' }).click()
  await startServer()
  await expect.poll(stored).toMatchObject(chosen)
  await page.reload()
  await rows(page).first().waitFor()
  await openSettings(page)
  for (const [tab, label, key] of TICKS) {
    await page.getByRole('tab', { name: tab }).click()
    // The label is compared along with the state so that a failure names the box.
    expect([label, await page.getByRole('checkbox', { name: label }).isChecked()]).toEqual([
      label,
      chosen[key],
    ])
  }
  expect(stored()).toMatchObject({ ...chosen, profile })
})
