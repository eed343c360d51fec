/*
 * Drives the whole window in a browser by keys and clicks, and checks where the focus lands, which
 * track is open and what the server holds. Each test opens a window with recordings of its own,
 * and the helpers look up rows and buttons by id or name. Within a test the steps build on each
 * other, so the waits between them matter: a key pressed too early would reach the view before.
 */
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { SETTINGS_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { openWindow } from '../../testing/openWindow.tsx'
import { wireRecording } from '../../testing/recordings.ts'

/**
 * Two tags each, so that removing Verse leaves Bridge, which the double-click test needs to see
 * untouched.
 */
const FOUR = ['A', 'B', 'C', 'D'].map((id) => wireRecording({ id, tags: ['Verse', 'Bridge'] }))
const openFour = () => openWindow({}, FOUR)

const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Looked up on every call, as a row may have been replaced since; null once it is gone.
 */
const row = (id: string) => document.querySelector<HTMLElement>(`[data-id="${id}"]`)
/**
 * Polls a function, not an element: both the focus and its target may arrive only with a later
 * render.
 */
const focusIsOn = (find: () => Element | null) =>
  expect.poll(() => document.activeElement === find()).toBe(true)
const titleField = page.getByLabelText('Edit title')
const words = page.getByLabelText('Lyrics, click to edit')
const question = page.getByRole('alertdialog')

/**
 * Presses Tab at least once, even when the focus is there already. If Tab never reaches the place,
 * nothing in the loop ends it.
 */
async function tabTo(find: () => Element | null) {
  do await userEvent.keyboard('{Tab}')
  while (document.activeElement !== find())
}

test('Return renames after a click on a button, and presses one that was reached by keys', async () => {
  const { server } = await openFour()
  await userEvent.click(button('Keep this recording'))
  await userEvent.keyboard('{Enter}')
  await expect.element(titleField).toBeInTheDocument()
  await userEvent.keyboard('{Escape}')

  await userEvent.click(button('Archive this'))
  await userEvent.keyboard('{Enter}')
  await expect.element(question).not.toBeInTheDocument()
  await userEvent.keyboard('{Enter}')
  await expect.element(titleField).toBeInTheDocument()
  // Tab and Shift-Tab leave the button and come back to it, so now it was reached by keys and
  // Enter presses it instead of renaming.
  await userEvent.keyboard('{Escape}{Tab}{Shift>}{Tab}{/Shift}{Enter}')
  await expect.element(question).toBeInTheDocument()
  // The second question is still unanswered, so B is the only one archived.
  await expect
    .poll(() => server.recordings.map(({ deleted }) => deleted))
    .toEqual([false, true, false, false])
})

test('after archiving by keys the focus is on the next row, after removing a tag in the field', async () => {
  await openFour()
  await tabTo(() => row('A'))
  // The arrow goes from A to B, so B is archived and C is the next row.
  await userEvent.keyboard('{ArrowDown}{Delete}')
  await expect.element(question).toBeInTheDocument()
  await userEvent.keyboard('{Enter}')
  await focusIsOn(() => row('C'))

  await tabTo(() => button('Remove tag Verse').query())
  await userEvent.keyboard('{Enter}')
  await focusIsOn(() => page.getByLabelText('Add tag').query())
})

test('a question that the menu of a row asked gives the focus back to the row', async () => {
  const takeOf = { familyId: 'gone', familyTitle: 'Night drive', takeNumber: 2 }
  const take = wireRecording({ id: 'take:B', takeOf: { ...takeOf, familyPresent: false, familyNamed: true } })
  await openWindow({}, [wireRecording({ id: 'A' }), take])
  await tabTo(() => row('A'))
  await userEvent.keyboard('{ArrowDown}{Shift>}{F10}{/Shift}')
  // The arrows below move through the menu only once the focus is inside it.
  await expect.poll(() => document.activeElement?.closest('[role=menu]')).toBeTruthy()
  const item = page.getByRole('menuitem', { name: 'Move to Trash' })
  do await userEvent.keyboard('{ArrowDown}')
  while (document.activeElement !== item.query())
  await userEvent.keyboard('{Enter}')
  await expect.element(question).toBeInTheDocument()
  // Escape archives nothing, so the row is still there to take the focus.
  await userEvent.keyboard('{Escape}')
  await focusIsOn(() => row('take:B'))
})

test('a track that opens under a button is named, also where the last one had the same title', async () => {
  const named = (id: string, title: string) => wireRecording({ id, title, originalTitle: title })
  await openWindow({}, [
    named('A', 'Tin roof'),
    named('B', 'River'),
    named('C', 'River'),
    named('D', 'Harbour'),
  ])
  const said: string[] = []
  // Collects every text as it is added: reading the status afterwards couldn't tell River said
  // twice from River said once.
  const listening = new MutationObserver((changes) => {
    for (const { addedNodes, target } of changes) {
      const isStatus = target instanceof Element && target.closest('.notebook > [role=status]')
      if (isStatus) said.push(...[...addedNodes].map((node) => node.textContent ?? ''))
    }
  })
  listening.observe(document.body, { childList: true, subtree: true, characterData: true })
  onTestFinished(() => listening.disconnect())

  await tabTo(() => row('A'))
  // Opens B and then A again by arrows. That must add nothing to the list, whose first entry is
  // the River that follows the button.
  await userEvent.keyboard('{ArrowDown}{ArrowUp}')
  await tabTo(() => button('Keep this recording').query())
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => said).toEqual(['River'])
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => said).toEqual(['River', 'River'])
  // Renames the open C. A title that changes without another track opening must not be said, or
  // the last check would find one entry too many.
  await userEvent.click(page.getByRole('heading', { name: 'River' }).getByRole('button'))
  await userEvent.keyboard('Rivers{Enter}')
  await tabTo(() => button('Hold for another listen').query())
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => said).toEqual(['River', 'River', 'Harbour'])
})

test('a focus that went with its button goes to the open row', async () => {
  await openFour()
  const focusGoesTo = async (id: string) => {
    await focusIsOn(() => row(id))
    // Focus and open row are separate things, so both are checked.
    expect(row(id)?.ariaPressed).toBe('true')
  }
  await tabTo(() => row('A'))
  await userEvent.keyboard('{ArrowDown}')
  await tabTo(() => button('Add New').query())
  await userEvent.keyboard('{Enter}')
  await focusIsOn(() => page.getByRole('main').getByRole('button').query())
  await userEvent.keyboard('{Escape}')
  await focusGoesTo('B')

  // Opened by an event this time and left by a button inside the view, which disappears with it
  // and would take the focus along.
  sayOnWindow(SETTINGS_EVENT)
  const back = page.getByRole('main').getByRole('button', { name: 'Back to Pellucrane' })
  await tabTo(() => back.query())
  await userEvent.keyboard('{Enter}')
  await focusGoesTo('B')
})

test.each([
  ['its Play', {}, button('Play recording')],
  ['its words, where it has no sound', { audioAvailable: false }, words],
])('in quiet mode a lost focus goes to the track: to %s', async (_, kind, place) => {
  await openWindow({}, [wireRecording({ id: 'A', ...kind })])
  // With the list hidden there is no row to take the focus, so the track itself has to.
  await userEvent.click(button('Quiet mode — hide the track list'))
  await tabTo(() => button('Add New').query())
  await userEvent.keyboard('{Enter}')
  await focusIsOn(() => page.getByRole('main').getByRole('button').query())
  await userEvent.keyboard('{Escape}')
  await expect.element(place).toHaveFocus()
})

test('the second press of a double click reaches nothing that took the place of the first', async () => {
  const { server, hasRows } = await openFour()
  // The first press files A and brings up B under the pointer; the second must not file B as well.
  await userEvent.dblClick(button('Keep this recording'))
  await hasRows(3)
  await userEvent.dblClick(button('Remove tag Verse'))
  await expect.element(button('Remove tag Verse')).not.toBeInTheDocument()
  await userEvent.dblClick(button('Archive this'))
  await expect.element(question).toBeInTheDocument()
  // One change for each double click: A got Keepers, B lost Verse but not Bridge, and C and D are
  // as they were.
  await expect
    .poll(() => server.recordings.map(({ tags }) => tags.join(' ')))
    .toEqual(['Verse Bridge Keepers', 'Bridge', 'Verse Bridge', 'Verse Bridge'])
})

test('a question left by Escape doesn’t leave its tick to the next one', async () => {
  await openFour()
  await userEvent.keyboard('{Delete}')
  await userEvent.click(page.getByRole('checkbox'))
  await userEvent.keyboard('{Escape}')
  await expect.element(question).not.toBeInTheDocument()
  // The box was ticked before Escape, so a tick seen now would be left over from that question.
  await userEvent.keyboard('{Delete}')
  await expect.element(page.getByRole('checkbox')).not.toBeChecked()
})

test('the menu of a row means those of the selection that a search still shows', async () => {
  const named = (id: string, title: string) => wireRecording({ id, title, originalTitle: title })
  const { hasRows } = await openWindow({}, [
    named('A', 'Tin roof'),
    named('B', 'River'),
    named('C', 'River song'),
  ])
  const openMenu = () => userEvent.click(row('B') as HTMLElement, { button: 'right' })
  await userEvent.keyboard('{Meta>}a{/Meta}')
  await openMenu()
  await expect.element(page.getByText('3 selected')).toBeInTheDocument()
  await userEvent.keyboard('{Escape}')
  const search = page.getByLabelText('Search recordings')
  await userEvent.fill(search, 'river')
  await hasRows(2)
  await openMenu()
  // All three are still selected, but A doesn't match the search, so the menu counts two.
  await expect.element(page.getByText('2 selected')).toBeInTheDocument()
  await userEvent.keyboard('{Escape}')
  // The focus goes to the field first, so that Escape clears the search and not the selection.
  await userEvent.click(search)
  await userEvent.keyboard('{Escape}')
  // Only the search is gone.
  await hasRows(3)
  expect(document.querySelectorAll('.selected')).toHaveLength(3)
})

test('a right-click makes its row the selection, which ends when the user goes on', async () => {
  const { hasRows } = await openFour()
  const selected = () => expect.poll(() => [...document.querySelectorAll('.selected')])
  await userEvent.click(row('A') as HTMLElement, { modifiers: ['Meta'] })
  await userEvent.click(row('B') as HTMLElement, { modifiers: ['Meta'] })
  await selected().toEqual([row('A'), row('B')])
  // C is outside the selection of A and B, so it replaces them instead of joining them.
  await userEvent.click(row('C') as HTMLElement, { button: 'right' })
  await selected().toEqual([row('C')])
  expect(row('C')?.ariaPressed).toBe('true')

  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  await userEvent.keyboard('{ArrowDown}')
  await selected().toEqual([])
  await userEvent.keyboard('{Delete}')
  await expect.element(question).toBeInTheDocument()
  await userEvent.keyboard('{Enter}')
  await hasRows(3)
  // Delete acted on D, which the arrow had opened, and not on C, which the menu had selected.
  expect(row('D')).toBeNull()
})
