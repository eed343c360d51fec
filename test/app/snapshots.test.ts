/*
 * Saves a snapshot, changes ten songs, restores, and then undoes the restore. Nine songs are
 * renamed and one is trashed, so both titles and states have to come back. Changes go in through
 * the API, snapshots are handled in the settings window, and the list of rows shows the result.
 * Going back relies on the snapshot that the first restore leaves behind.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { openApp, rows } from './openApp.ts'

async function openBackups(page: Page) {
  await page.getByRole('button', { name: 'Pellucrane menu' }).click()
  await page.getByRole('menuitem', { name: 'Settings' }).click()
  await page.getByRole('tab', { name: 'Backups' }).click()
}

/** The window opens anew when it's done. */
async function restore(page: Page, reason: string) {
  await openBackups(page)
  const snapshot = page.getByRole('listitem').filter({ hasText: reason })
  await snapshot.getByRole('button', { name: 'Restore…' }).click()
  // The wait is set up before the confirming click, or a quick reload could slip by unseen.
  const reloaded = page.waitForEvent('load')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Restore' }).click()
  await reloaded
}

test('ten songs are as they were when the snapshot was saved, and after going back as they were since', async () => {
  const { page, send } = await openApp()
  const songs = rows(page)
  const ids = await songs.evaluateAll((all) =>
    all.slice(0, 10).map((row) => row.getAttribute('data-id') ?? ''),
  )
  // The first of the ten is the one to be trashed. The other nine become "Tuesday 0" to "Tuesday
  // 8", hence the count of 9 below.
  const [archived = '', ...shown] = ids
  const call = (name: string) =>
    Promise.all(shown.map((id, at) => send('PUT', `recordings/${id}/title`, { title: `${name} ${at}` })))
  const titled = (name: string) => songs.filter({ hasText: new RegExp(`${name} \\d`) })
  await call('Tuesday')
  await openBackups(page)
  await page.getByRole('button', { name: 'Save snapshot' }).click()
  await page.getByText('Snapshot saved.').waitFor()

  await call('Friday')
  await send('POST', 'recordings/state', { ids: [archived], state: 'trashed' })
  await page.reload()
  await expect.poll(() => titled('Friday').count()).toBe(9)
  // Found by id, since its title is never set here.
  const first = page.locator(`[data-id="${archived}"]`)
  expect(await first.count()).toBe(0)

  await restore(page, 'Saved by you')
  await expect.poll(() => titled('Tuesday').count()).toBe(9)
  expect(await first.count()).toBe(1)
  // Made by the restore above and not by the test. It holds the Friday titles and the trashed
  // song.
  await restore(page, 'Before a restore')
  await expect.poll(() => titled('Friday').count()).toBe(9)
  expect(await first.count()).toBe(0)
})
