/*
 * Sorts, tags, renames and archives recordings by mouse, keys and swipe, and checks undo, a reload
 * and the queue of operations for the phone. CHANGES pairs a recording with a hand, which is a
 * function that acts on the page, and with the operations it should queue. The test does, undoes
 * and redoes each change while comparing what the window shows. In the end the outbox must hold
 * all the operations in that order.
 */
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { listOutboxOps } from '../../src/database/outbox.ts'
import { openApp, rows } from './openApp.ts'

type Hand = (page: Page, row: Locator) => Promise<void>

/** A press in the open track. */
const button =
  (name: string): Hand =>
  (page) =>
    page.getByRole('button', { name, exact: true }).click()

/** Goes there as somebody does who has no pointer. */
async function tabTo(page: Page, wanted: Locator) {
  // Tab is pressed before the first look, so an element that already has the focus is reached by
  // going round. Nothing else ends the loop: an element that Tab can't reach runs into the test's
  // timeout.
  do await page.keyboard.press('Tab')
  while ((await wanted.and(page.locator(':focus')).count()) === 0)
}

const buttonByKeys =
  (name: string): Hand =>
  async (page) => {
    await tabTo(page, page.getByRole('button', { name }))
    await page.keyboard.press('Enter')
  }

/** All of it in one event: what comes late is another swipe. */
const swipe =
  (direction: 1 | -1): Hand =>
  async (page, row) => {
    await row.hover()
    // A positive horizontal delta scrolls to the right, so direction 1 sends -200 and direction -1
    // sends 200.
    await page.mouse.wheel(-direction * 200, 0)
  }

const confirmed =
  (hand: Hand, confirm: Hand): Hand =>
  async (page, row) => {
    await hand(page, row)
    // Without this wait, a confirming Enter could be pressed before the dialog is there to take
    // it.
    await page.getByRole('alertdialog').waitFor()
    await confirm(page, row)
  }

const archiveButton = button('Archive')
const enter: Hand = (page) => page.keyboard.press('Enter')

/**
 * The payload may have more fields than those named; the type has to match exactly.
 */
const op = (type: string, payload: object) => ({ type, payload: expect.objectContaining(payload) })
type Op = ReturnType<typeof op>
/** Everything is done, undone and done again. */
const redone = (does: readonly Op[], undoes: readonly Op[]) => [...does, ...undoes, ...does]
const tagged = (tag: string) => redone([op('tag.add', { tag })], [op('tag.remove', { tag })])
const sorted = (tag: string) =>
  redone(
    [op('tag.add', { tag }), op('reviewed.set', { reviewed: true })],
    [op('tag.remove', { tag }), op('reviewed.set', { reviewed: false })],
  )
const archived = redone([op('state.set', { state: 'trashed' })], [op('state.set', { state: 'active' })])
/** Of a title that was taken back nobody hears. */
const renamed = (title: string) => [op('title.set', { title })]

/** Each on a recording of its own. */
const CHANGES: [title: string, hand: Hand, ops: Op[]][] = [
  ['New Recording 5000', button('Keep this recording'), sorted('Keepers')],
  ['New Recording 4999', buttonByKeys('Keep this recording'), sorted('Keepers')],
  ['New Recording 4996', swipe(1), sorted('Keepers')],
  ['New Recording 4995', button('Hold for another listen'), sorted('Hold')],
  ['New Recording 4990', buttonByKeys('Hold for another listen'), sorted('Hold')],
  ['New Recording 4989', confirmed(button('Archive this'), archiveButton), archived],
  ['New Recording 4988', confirmed((page) => page.keyboard.press('Delete'), enter), archived],
  ['New Recording 4987', confirmed(swipe(-1), archiveButton), archived],
  [
    'New Recording 4984',
    async (page) => {
      await page.getByLabel('Add tag').click()
      await page.getByRole('option', { name: 'Verse' }).click()
    },
    tagged('Verse'),
  ],
  [
    'New Recording 4983',
    async (page) => {
      await tabTo(page, page.getByLabel('Add tag'))
      await page.keyboard.type('Rainy days')
      await page.keyboard.press('Enter')
    },
    tagged('Rainy days'),
  ],
  [
    'New Recording 4978',
    async (page) => {
      await page.getByRole('heading').getByRole('button').click()
      // No Enter here, unlike the next case: the click outside the field that follows in the test
      // has to be enough to keep the title.
      await page.keyboard.type('The ferry song')
    },
    renamed('The ferry song'),
  ],
  [
    'New Recording 4977',
    async (page) => {
      await page.keyboard.press('Enter')
      await page.keyboard.type('Café, 2 a.m.')
      await page.keyboard.press('Enter')
    },
    renamed('Café, 2 a.m.'),
  ],
]

/** The rows, how many of each sort there are, and the tags of the open track. */
async function look(page: Page) {
  const chips = await page.getByRole('group', { name: 'Filter recordings' }).innerText()
  const tags = await page.getByRole('button', { name: 'Remove tag' }).count()
  return { chips, tags, rows: await rows(page).allInnerTexts() }
}

test('what is sorted, tagged and renamed by mouse, keys or swipe can be undone, stays, and is queued for the phone', async () => {
  const { page, openIndex } = await openApp()
  const queued: object[] = []
  for (const [title, hand, ops] of CHANGES) {
    const row = rows(page).filter({ hasText: title })
    // Read before the change, which can take the row out of the list or give it another title. The
    // row is found by its old title again after the undo.
    const sourceId = await row.getAttribute('data-id')
    const change = async () => {
      await row.click()
      // Taken after the row is opened, so that opening it doesn't pass for the change.
      const before = await look(page)
      await hand(page, row)
      // Out of any field, whose keys are its own.
      await page.getByText(/^Recorded /).click()
      await expect.poll(() => look(page)).not.toEqual(before)
      return before
    }
    const before = await change()
    await page.keyboard.press('Control+z')
    // The whole view has to return, counts and tags included, and not just the one row.
    await expect.poll(() => look(page)).toEqual(before)
    await change()
    queued.push(...ops.map((each) => ({ ...each, sourceId })))
  }

  const chip = (name: string) => page.getByRole('button', { name })
  const lookAll = async () => {
    const all = []
    // The names include the counts that CHANGES leads to: three kept, two held and three archived.
    // Another number leaves the button unfound.
    for (const name of ['Keepers 3', 'Held 2', 'Archive 3', 'Backlog']) {
      await chip(name).click()
      all.push(await look(page))
    }
    return all
  }
  const left = await lookAll()
  const index = openIndex()
  // An array has to match in length as well, so an extra operation in the outbox fails this too.
  await expect.poll(() => listOutboxOps(index)).toMatchObject(queued)
  await page.reload()
  expect(await lookAll()).toEqual(left)
})
