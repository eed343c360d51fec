/*
 * Refreshes a list of thousands of rows and measures what that does to the page. A
 * `MutationObserver` collects the ids of the rows that are touched, and the boxes of the rows in
 * sight are compared before and after.
 */
import { expect, test } from 'vitest'
import { openApp, rows } from './openApp.ts'

/** Notes in the page which of its rows are drawn anew. */
const WATCH = `
  window.redrawn = new Set()
  new MutationObserver((changes) => {
    for (const { target } of changes) {
      const row = (target.closest ? target : target.parentElement)?.closest('[data-id]')
      if (row) redrawn.add(row.dataset.id)
    }
  }).observe(document, { subtree: true, childList: true, attributes: true, characterData: true })
`

test('a refresh draws only the row that changed, and moves none', async () => {
  const { page, send } = await openApp()
  const row = (title: string) => rows(page).filter({ hasText: title })
  const first = await rows(page).first().getAttribute('data-id')
  const renamed = await row('New Recording 4977').getAttribute('data-id')
  await row('New Recording 4972').click()
  // Only rows whose top lies between 0 and 800 pixels count; what happens further up or down may
  // move.
  const places = async () => {
    const boxes = await Promise.all((await rows(page).all()).map((each) => each.boundingBox()))
    return boxes.filter((box) => box && box.y > 0 && box.y < 800)
  }
  const before = await places()
  // Watching starts after the click, so that the drawing of the selection isn't counted.
  await page.evaluate(WATCH)

  const comeBack = () => page.evaluate("dispatchEvent(new Event('focus'))")
  // The wait is set up before the event, or a quick answer could be missed. This first refresh
  // brings nothing new, and any row that it drew would show up in the last check.
  const unchanged = page.waitForResponse(/api\/recordings\?/)
  await comeBack()
  await unchanged
  // Another device is at work.
  await send('PUT', `recordings/${renamed}/title`, { title: 'From the phone' })
  await send('POST', 'recordings/state', { ids: [first], state: 'trashed' })
  await expect
    .poll(async () => {
      // Each try asks for the list anew, as if the user had come back to the window.
      await comeBack()
      return row('From the phone').count()
    })
    .toBe(1)
  expect(await places()).toEqual(before)
  expect(await page.evaluate('[...redrawn]')).toEqual([renamed])
})
