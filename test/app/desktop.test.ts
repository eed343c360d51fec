/*
 * Starts the real desktop app on a small library, works its window by mouse and keyboard, quits it
 * and looks at what the next start shows. The home folder is emptied before each test but kept
 * between the starts within one, so whatever is there again must have been stored. Other tests
 * start the app twice, beside its sister product, or on an index that it can't use.
 */
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { openWorkbenchIndex } from '../../src/database/open.ts'
import { setUserVersion } from '../../src/database/runMigrations.ts'
import { WORKBENCH_HOME, WORKBENCH_INDEX_DB_PATH } from '../../src/filesystem/paths.ts'
import { removeFolder } from '../../src/filesystem/tempFolder.ts'
import { writeLibraryHorizon } from '../../src/processing/libraryHorizon.ts'
import { readIndexSchemaVersion } from '../../src/profile/startupVerdict.ts'
import { askCommand } from '../../src/runtime/runChild.ts'
import { HEARD, makeMemoLibrary, TITLE } from '../memoLibrary.ts'
import { createOldIndex } from '../oldIndex.ts'
import { recordMemo } from '../recordMemo.ts'
import { rows } from './openApp.ts'
import { startDesktopApp } from './startDesktopApp.ts'

beforeEach(() => removeFolder(WORKBENCH_HOME))

test('a new memo appears with its words and its name, is renamed, and all is there after a restart', async () => {
  await makeMemoLibrary(['first', 'second'], new Date('2026-03-20T20:00:00Z'))
  // One second after the time that the library is made with, so that the horizon lies behind the
  // two memos that are there from the beginning.
  writeLibraryHorizon(new Date('2026-03-20T20:00:01Z'))
  const { pid, page, quit } = await startDesktopApp()
  await expect.poll(() => rows(page).count()).toBe(2)
  recordMemo('third')
  // The title model has a process of its own: should it break, the app goes on.
  const findTitler = () => askCommand('pgrep', ['-P', `${pid}`, '-f', 'titleWorker'], { timeoutMs: 5000 })
  await expect.poll(findTitler).toMatch(/\d/)
  // The row is looked for by the title that the model gives, so the click waits until the memo has
  // been named.
  const row = rows(page).filter({ hasText: TITLE })
  await row.click()
  await page.getByText(HEARD).first().waitFor()
  await page.keyboard.press('Enter')
  // Keys go to whatever has the focus, so typing must wait for the field.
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

test('what is typed and sung as the app quits is there after the next start', async () => {
  await makeMemoLibrary(['first', 'second'], new Date('2026-03-20T20:00:00Z'))
  const switches = ['--use-fake-device-for-media-stream']
  const { page, quit } = await startDesktopApp({ switches })
  await rows(page).first().click()
  await page.getByRole('button', { name: /^Record/ }).click()
  // Matches 0:02 to 0:09, so at least two seconds are recorded before the lyrics are opened.
  await page
    .getByRole('timer')
    .filter({ hasText: /0:0[2-9]/ })
    .waitFor()
  await page.getByLabel('Lyrics, click to edit').click()
  await page.keyboard.type('The ferry leaves')
  // Neither the recording is stopped nor the lyrics are left before this. The app has to store
  // both by itself while it quits.
  expect(await quit()).toBe(0)

  const again = await startDesktopApp()
  await rows(again.page).first().click()
  await again.page.getByText('The ferry leaves').first().waitFor()
  await again.page.getByRole('tab', { name: 'Take 2' }).waitFor()
  await again.page.keyboard.press('Enter')
  await again.page.getByRole('textbox', { name: 'Edit title' }).waitFor()
  await again.page.keyboard.type('Low tide')
  // The title, too, is still being typed here, without Enter, which is why a third start is needed
  // to look for it.
  expect(await again.quit()).toBe(0)
  const last = await startDesktopApp()
  await rows(last.page).filter({ hasText: 'Low tide' }).waitFor()
})

test('both products run at once, and one goes on when the other quits', async () => {
  await makeMemoLibrary(['first'])
  const music = await startDesktopApp()
  // A home of its own keeps the two libraries apart. It lies within the common one, so that
  // `beforeEach` clears it as well.
  const pro = await startDesktopApp({ home: join(WORKBENCH_HOME, 'pro'), product: 'pro' })
  for (const { page } of [music, pro]) await rows(page).first().waitFor()
  expect(await Promise.all([music, pro].map(({ page }) => page.title()))).toEqual([
    'Pellucrane',
    'Pellucrane Pro',
  ])
  expect(await music.quit()).toBe(0)
  // Rows drawn earlier would stay on the screen even with nothing behind them. Only a reload shows
  // that the other app still answers.
  await pro.page.reload()
  await rows(pro.page).first().waitFor()
  expect(await pro.quit()).toBe(0)
})

test('started twice, it runs once, and its page keeps the address that its unsaved words lie at', async () => {
  await makeMemoLibrary(['first'])
  const { page, quit } = await startDesktopApp()
  const { origin } = new URL(page.url())
  await expect(startDesktopApp()).rejects.toThrow('ended before it had a window')
  await page.reload()
  await rows(page).first().waitFor()
  expect(await quit()).toBe(0)
  const again = await startDesktopApp()
  // A browser keeps a page's storage by origin, port included. On another port the unsaved words
  // would be out of reach.
  expect(new URL(again.page.url()).origin).toBe(origin)
})

const makeNewerIndex = () => {
  const index = openWorkbenchIndex(WORKBENCH_INDEX_DB_PATH)
  setUserVersion(index, 99)
  index.close()
}

/** Something stands where an upgrade step wants to put a table. */
const makeIndexThatStaysOld = () => {
  // SQLite has one namespace for tables and views, so no table called `takes` can be made beside
  // this view.
  const index = createOldIndex(WORKBENCH_INDEX_DB_PATH, 20)
  index.exec('CREATE VIEW takes AS SELECT 1 AS source_id')
  index.close()
}

test.each([
  [
    'that a newer version made',
    makeNewerIndex,
    'This library was made by a newer Pellucrane',
    'Nothing has been changed or lost',
  ],
  [
    'whose upgrade fails',
    makeIndexThatStaysOld,
    'This library needs attention',
    `${WORKBENCH_INDEX_DB_PATH}.bak`,
  ],
])('a library %s is told of, and left alone', async (_, make, ...texts) => {
  await makeMemoLibrary(['first'])
  make()
  // Read after `make` and before the start, so that a change of the version by the app would show
  // at the end.
  const version = readIndexSchemaVersion(WORKBENCH_INDEX_DB_PATH)
  const { page, quit } = await startDesktopApp()
  for (const text of texts) await page.getByText(text).waitFor()
  expect(await quit()).toBe(0)
  expect(readIndexSchemaVersion(WORKBENCH_INDEX_DB_PATH)).toBe(version)
})
