/*
 * Drives the lyrics editor in a browser and checks what was typed against the index behind the
 * server. Each test opens its own app, picks recordings by the title in their row, types, and
 * mostly leaves an edit by opening another row. Words reach the index some time after the key
 * press, so most checks poll. The later tests take away the server, the window or the room in the
 * database, and then expect the words to be kept until they can be saved.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { listOutboxOps } from '../../src/database/outbox.ts'
import { listSavedTexts } from '../../src/database/savedTexts.ts'
import { getTranscript } from '../../src/database/transcripts.ts'
import { storeSungTake } from '../sungTake.ts'
import { openApp, rows } from './openApp.ts'

/**
 * A locator is looked up again at each use, so this one still works after a reload.
 */
const words = (page: Page) => page.getByLabel('Lyrics, click to edit')

/**
 * Answers the row's data-id, by which the tests ask the index. The title matches as part of the
 * row's text, and the click fails when several rows match, so titles are given in full: "New
 * Recording 500" would also match 5000.
 */
async function openRow(page: Page, title: string) {
  const row = rows(page).filter({ hasText: title })
  await row.click()
  return (await row.getAttribute('data-id')) ?? ''
}

/** Closes the window in the middle of everything, and opens another. */
async function nextWindow(page: Page) {
  // A page of the same context shares the browser storage of the one that closes.
  const next = await page.context().newPage()
  // Playwright skips beforeunload handlers unless it's asked to run them. Asked, it doesn't wait
  // for the page to be gone.
  await page.close({ runBeforeUnload: true })
  await next.goto(page.url())
  await rows(next).first().waitFor()
  return next
}

test('words, chords and styles are typed, stay, and are queued for the phone', async () => {
  const { page, openIndex } = await openApp()
  const index = openIndex()
  const id = await openRow(page, 'New Recording 5000')
  const stored = () => getTranscript(index, id)?.segments
  await words(page).click()
  await page.keyboard.type('The ferry leaves')
  await page.keyboard.press('Enter')
  await page.keyboard.type('Café, 夜')
  await page.keyboard.press('Escape')
  // There are no segments before the first save, which fails this check, and poll then asks again.
  await expect.poll(stored).toHaveLength(2)

  await page.getByRole('button', { name: 'Edit with chords' }).click()
  await words(page).getByText('ferry').click()
  await page.getByLabel('Chords for line 2').fill('  Am')
  await page.getByLabel('Lyric line 1').dblclick({ position: { x: 40, y: 10 } })
  await page.keyboard.press('Control+b')
  await page.keyboard.press('Control+Enter')
  // A line that's added where no chords are seen doesn't move them.
  await page.getByRole('button', { name: 'Edit as text' }).click()
  await words(page).getByText('ferry').click()
  await page.keyboard.press('Home')
  await page.keyboard.type('Verse')
  await page.keyboard.press('Enter')
  // No key ends this edit. The new line has to be stored although another row is opened right
  // after it.
  await openRow(page, 'New Recording 4999')

  // The mark counts characters from 0 with its end left out: "ferry" follows the four of "The "
  // and so runs from 4 to 9. The chords keep their leading spaces, which place them over the line.
  const segments = [
    { t: 0, text: 'Verse' },
    { t: 1, text: 'The ferry leaves', marks: [{ start: 4, end: 9, style: 'bold' }] },
    { t: 1, text: 'Café, 夜', chords: '  Am' },
  ]
  await expect.poll(stored).toEqual(segments)
  // The last op has to carry all three lines, not just the added one. Fields that aren't named
  // here, such as marks, would not fail toMatchObject.
  expect(listOutboxOps(index).at(-1)).toMatchObject({
    type: 'transcript.set',
    sourceId: id,
    payload: { segments: segments.map(({ t, text }) => ({ t, text })) },
  })
  await page.reload()
  await openRow(page, 'New Recording 5000')
  expect(await words(page).innerText()).toMatch(/^Verse\s+The ferry leaves\s+Café, 夜$/)
  expect(await words(page).locator('.font-bold').innerText()).toBe('ferry')
})

test('Command-Z after an edit brings the earlier words back, and a machine’s stay the machine’s', async () => {
  const { page, openIndex } = await openApp()
  const index = openIndex()
  const id = await openRow(page, 'New Recording 5000')
  storeSungTake(index, id, ['We won', 'to the liver'])
  const heard = getTranscript(index, id)
  await page.reload()
  await openRow(page, 'New Recording 4999')
  await page.getByRole('button', { name: 'Keep this recording' }).click()

  // The first edit adds to the words and the second deletes them all. Each is undone from another
  // row, so undo can't depend on the editor being open.
  for (const keys of [
    ['End', '!', 'Enter', 'x'],
    ['Control+a', 'Delete'],
  ]) {
    await openRow(page, 'New Recording 5000')
    await words(page).getByText('We won').click()
    for (const key of keys) await page.keyboard.press(key)
    await openRow(page, 'New Recording 4996')
    await page.keyboard.press('Control+z')
    await page.getByText('Undid Edit words').waitFor()
    // Read without polling: once the notice shows, the index must already hold the whole earlier
    // transcript, not only its text.
    expect(getTranscript(index, id)).toEqual(heard)
  }
  // Both undos took back edits of words. The keep that came before them must stand, or this row
  // would be back.
  expect(await rows(page).filter({ hasText: 'New Recording 4999' }).count()).toBe(0)
  // "We won" became "We won!", and Enter and x made a line of their own. Only this text is listed;
  // the emptied one left none.
  expect(listSavedTexts(index, id)).toMatchObject([{ text: 'We won!\nx\nto the liver' }])
})

test('no typed word is lost with the server or the window, and none comes back over newer ones unseen', async () => {
  const { page, killServer, startServer, openIndex, send } = await openApp()
  const index = openIndex()
  const id = await openRow(page, 'New Recording 5000')
  const text = () => getTranscript(index, id)?.text
  await words(page).click()
  await page.keyboard.type('Typed while ')
  await killServer()
  await page.getByText('server has stopped').waitFor()
  await page.keyboard.type('it died')
  await openRow(page, 'New Recording 4999')
  // The server is still down, so the words shown now can only come from the browser.
  await openRow(page, 'New Recording 5000')
  await page.getByText('Typed while it died').waitFor()
  await startServer()
  await expect.poll(text).toBe('Typed while it died')

  await words(page).getByText('died').click()
  await page.keyboard.press('End')
  await page.keyboard.type(', and as the window closed')
  const next = await nextWindow(page)
  // The row was never left before the window closed, yet its last words have to arrive.
  await expect.poll(text).toBe('Typed while it died, and as the window closed')

  await openRow(next, 'New Recording 5000')
  await words(next).getByText('died').click()
  await next.keyboard.type('Nobody heard this. ')
  await killServer()
  await next.keyboard.type('Nor this. ')
  await startServer()
  // The phone's text is stored while the window still holds words typed over the older one. They
  // now conflict.
  await send('PUT', `recordings/${id}/transcript`, { segments: [{ t: 0, text: 'From the phone' }] })
  const last = await nextWindow(next)
  await openRow(last, 'New Recording 5000')
  await last.getByText('Nor this.').waitFor()
  await last.getByText('From the phone').last().waitFor()
  await openRow(last, 'New Recording 4999')
  await last.getByText('aren’t saved yet').waitFor()
  // Leaving the row must not push the older words over the phone's. That waits for "Keep mine".
  expect(text()).toBe('From the phone')
  await openRow(last, 'New Recording 5000')
  await last.getByRole('button', { name: 'Keep mine' }).click()
  // The click put the caret inside the line, so the typed words may stand anywhere in it.
  await expect.poll(text).toContain('Nobody heard this. Nor this.')
  await last.getByRole('button', { name: 'Original text 1' }).click()
  await last.getByText('From the phone').waitFor()
})

test('words that were refused are told of until a refresh or the next window has saved them', async () => {
  const { page, openIndex } = await openApp()
  const index = openIndex()
  const note = (shown: Page) => shown.getByText('The words you typed aren’t saved yet.')
  /** Types while there's no room for words, and turns to another track. */
  const typeInVain = async (title: string, typed: string) => {
    // A trigger belongs to the database, so it also refuses the inserts that the server makes over
    // its own connection.
    index.exec(`CREATE TRIGGER no_room BEFORE INSERT ON transcripts
                BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`)
    const id = await openRow(page, title)
    await words(page).click()
    await page.keyboard.type(typed)
    await openRow(page, 'New Recording 4999')
    await note(page).waitFor()
    return () => getTranscript(index, id)?.text
  }
  // Has to run before the next typeInVain, since a second trigger of the same name can't be
  // created.
  const makeRoom = () => index.exec('DROP TRIGGER no_room')

  const text = await typeInVain('New Recording 5000', 'Typed too early')
  await page.getByLabel('Add tag').fill('Rain')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Remove tag Rain' }).waitFor()
  // The tag was saved, but that success must not clear the note about the words.
  await note(page).waitFor()
  makeRoom()
  // Nothing tells the page that there is room again. The focus event makes it try once more.
  await page.evaluate("dispatchEvent(new Event('focus'))")
  await expect.poll(text).toBe('Typed too early')
  await expect.poll(() => note(page).count()).toBe(0)

  const textLeft = await typeInVain('New Recording 4996', 'Left behind')
  makeRoom()
  const next = await nextWindow(page)
  await expect.poll(textLeft).toBe('Left behind')
  await expect.poll(() => note(next).count()).toBe(0)
})

test('words that were refused wait for their library, though the next window shows another one', async () => {
  const { page, openIndex, killServer, startServer } = await openApp()
  const index = openIndex()
  index.exec(`CREATE TRIGGER no_room BEFORE INSERT ON transcripts
              BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`)
  const id = await openRow(page, 'New Recording 5000')
  await words(page).click()
  await page.keyboard.type('Left behind')
  await openRow(page, 'New Recording 4999')
  await page.getByText('The words you typed aren’t saved yet.').waitFor()
  const [context, address] = [page.context(), page.url()]
  // Still open, it would take the other server for its own, come back.
  await page.close({ runBeforeUnload: true })
  await killServer()
  index.exec('DROP TRIGGER no_room')

  const other = await openApp()
  const elsewhere = await context.newPage()
  await elsewhere.goto(address)
  // This app answers at the same address in the same browser, and has a row of the same title. The
  // words left behind must not turn up in it.
  await openRow(elsewhere, 'New Recording 5000')
  await elsewhere.getByText('No words yet').waitFor()
  await openRow(elsewhere, 'New Recording 4999')
  await other.killServer()
  await startServer()
  // The row isn't opened again: loading the window beside the right library has to be enough.
  await nextWindow(elsewhere)
  await expect.poll(() => getTranscript(index, id)?.text).toBe('Left behind')
})
