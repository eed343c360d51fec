/*
 * Kills the server while a title is being typed, goes on working in the window, and starts the
 * server again during a second title. The outbox then has to hold each edit once and in order, and
 * a reload has to show them.
 */
import { expect, test } from 'vitest'
import { listOutboxOps } from '../../src/database/outbox.ts'
import { updateUserTitle } from '../../src/database/titleSuggestions.ts'
import { openApp, rows } from './openApp.ts'

test('a killed server is missed and found again, and nothing typed or sorted meanwhile is lost', async () => {
  const { page, killServer, startServer, openIndex } = await openApp()
  const row = (title: string) => rows(page).filter({ hasText: title })
  const title = page.getByRole('textbox', { name: 'Edit title' })
  // Leaves the field open and unsaved, so that the caller decides what happens in the middle of
  // typing.
  const startTitle = async (of: string, typed: string) => {
    await row(of).click()
    await page.keyboard.press('Enter')
    await title.waitFor()
    await page.keyboard.type(typed)
  }
  // Taken before the server dies, while the row can still be found by its old title.
  const told = await row('New Recording 4990').getAttribute('data-id')

  await startTitle('New Recording 5000', 'Typed while ')
  await killServer()
  await page.getByText('server has stopped').waitFor()
  await page.keyboard.type('it died')
  await page.keyboard.press('Enter')
  await row('New Recording 4999').click()
  await page.getByRole('button', { name: 'Keep this recording' }).click()
  await startTitle('New Recording 4996', 'Typed while ')

  // Something new for the window to find, so that it's seen to read the library again under the typing hands.
  const index = openIndex()
  // Written straight to the index, since no server runs that could be asked.
  updateUserTitle(index, told ?? '', 'From the phone')
  await startServer()
  await page.getByText('The server was restarted').waitFor()
  await row('From the phone').waitFor()
  // The new row shows that the list was read again, and the half-typed title must have outlived
  // that.
  expect(await title.inputValue()).toBe('Typed while ')
  await page.keyboard.type('it came back')
  // Going to another row saves the title without Enter.
  await row('New Recording 4995').click()

  // The phone's title comes first because it was written while the window's edits still waited for
  // a server. Keeping a recording makes two entries, the tag `Keepers` and `reviewed`.
  await expect
    .poll(() => listOutboxOps(index).map(({ payload }) => payload.title ?? payload.tag ?? payload.reviewed))
    .toEqual(['From the phone', 'Typed while it died', 'Keepers', true, 'Typed while it came back'])
  await page.reload()
  for (const typed of ['Typed while it died', 'Typed while it came back']) await row(typed).waitFor()
  await page.getByRole('button', { name: 'Keepers 1' }).waitFor()
})
